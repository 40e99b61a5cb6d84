/* The languages and voices of the assistant, with the ids of the hub's speech synthesis. */

export interface AgentLanguageOption {
  /**
   * Matched exactly against a voice's `language`, so it has no region: `en` covers both the
   * `en_US` and the `en_GB` voices.
   */
  code: string
  name: string
}

/**
 * A choice in the voice list. Besides the entries of the table below, `voicesFor` makes one up for
 * a set voice that the table doesn't know.
 */
export interface AgentVoiceOption {
  id: string
  /**
   * In an entry made up by `voicesFor`, this is the language that was asked for, which needn't be
   * the language that the voice speaks.
   */
  language: string
  label: string
}

/**
 * A language may be listed here without a voice in the table below. At present these are `hr` and
 * `sr`, for which `voicesFor` offers the English voices. A voice whose language is missing here
 * can't be reached by choosing its language.
 */
export const languages: AgentLanguageOption[] = [
  { code: 'en', name: 'English' },
  { code: 'sl', name: 'Slovenian' },
  { code: 'de', name: 'German' },
  { code: 'es', name: 'Spanish' },
  { code: 'fr', name: 'French' },
  { code: 'it', name: 'Italian' },
  { code: 'pt', name: 'Portuguese' },
  { code: 'nl', name: 'Dutch' },
  { code: 'pl', name: 'Polish' },
  { code: 'cs', name: 'Czech' },
  { code: 'sk', name: 'Slovak' },
  { code: 'hr', name: 'Croatian' },
  { code: 'sr', name: 'Serbian' },
  { code: 'uk', name: 'Ukrainian' },
  { code: 'ru', name: 'Russian' },
  { code: 'da', name: 'Danish' },
  { code: 'sv', name: 'Swedish' },
  { code: 'no', name: 'Norwegian' },
  { code: 'fi', name: 'Finnish' },
  { code: 'el', name: 'Greek' },
  { code: 'ro', name: 'Romanian' },
  { code: 'hu', name: 'Hungarian' },
  { code: 'tr', name: 'Turkish' },
  { code: 'ar', name: 'Arabic' },
  { code: 'zh', name: 'Chinese' },
  { code: 'ja', name: 'Japanese' },
  { code: 'ko', name: 'Korean' },
  { code: 'vi', name: 'Vietnamese' },
  { code: 'ka', name: 'Georgian' },
  { code: 'is', name: 'Icelandic' },
  { code: 'ca', name: 'Catalan' },
  { code: 'ne', name: 'Nepali' },
  { code: 'bn', name: 'Bengali' },
  { code: 'sw', name: 'Swahili' },
]

/**
 * The order matters within a language: the first entry is the one that `firstVoiceOf` returns, so
 * `en` gives `en_US-lessac-medium`, which is also the default in `hubAgentConfig.ts`. At least one
 * English voice has to stay, because `voicesFor` falls back to them.
 */
const voices: AgentVoiceOption[] = [
  { id: 'en_US-lessac-medium', language: 'en', label: 'English (US) - Lessac' },
  { id: 'en_US-amy-medium', language: 'en', label: 'English (US) - Amy' },
  { id: 'en_US-ryan-medium', language: 'en', label: 'English (US) - Ryan' },
  { id: 'en_GB-alba-medium', language: 'en', label: 'English (GB) - Alba' },
  { id: 'en_GB-cori-medium', language: 'en', label: 'English (GB) - Cori' },
  { id: 'sl_SI-artur-medium', language: 'sl', label: 'Slovenian (SI) - Artur' },
  { id: 'de_DE-thorsten-medium', language: 'de', label: 'German (DE) - Thorsten' },
  { id: 'de_DE-eva_k-x_low', language: 'de', label: 'German (DE) - Eva' },
  { id: 'es_ES-sharvard-medium', language: 'es', label: 'Spanish (ES) - Sharvard' },
  { id: 'es_MX-ald-medium', language: 'es', label: 'Spanish (MX) - Ald' },
  { id: 'fr_FR-upmc-medium', language: 'fr', label: 'French (FR) - UPMC' },
  { id: 'fr_FR-siwis-medium', language: 'fr', label: 'French (FR) - Siwis' },
  { id: 'it_IT-riccardo-x_low', language: 'it', label: 'Italian (IT) - Riccardo' },
  { id: 'pt_BR-faber-medium', language: 'pt', label: 'Portuguese (BR) - Faber' },
  { id: 'nl_NL-mls-medium', language: 'nl', label: 'Dutch (NL) - MLS' },
  { id: 'pl_PL-darkman-medium', language: 'pl', label: 'Polish (PL) - Darkman' },
  { id: 'cs_CZ-jirka-medium', language: 'cs', label: 'Czech (CZ) - Jirka' },
  { id: 'sk_SK-lili-medium', language: 'sk', label: 'Slovak (SK) - Lili' },
  { id: 'uk_UA-ukrainian_tts-medium', language: 'uk', label: 'Ukrainian (UA) - TTS' },
  { id: 'ru_RU-irina-medium', language: 'ru', label: 'Russian (RU) - Irina' },
  { id: 'da_DK-talesyntese-medium', language: 'da', label: 'Danish (DK) - Talesyntese' },
  { id: 'sv_SE-nst-medium', language: 'sv', label: 'Swedish (SE) - NST' },
  { id: 'no_NO-talesyntese-medium', language: 'no', label: 'Norwegian (NO) - Talesyntese' },
  { id: 'fi_FI-harri-medium', language: 'fi', label: 'Finnish (FI) - Harri' },
  { id: 'el_GR-rapunzelina-low', language: 'el', label: 'Greek (GR) - Rapunzelina' },
  { id: 'ro_RO-mihai-medium', language: 'ro', label: 'Romanian (RO) - Mihai' },
  { id: 'hu_HU-anna-medium', language: 'hu', label: 'Hungarian (HU) - Anna' },
  { id: 'tr_TR-dfki-medium', language: 'tr', label: 'Turkish (TR) - DFKI' },
  { id: 'ar_JO-kareem-medium', language: 'ar', label: 'Arabic (JO) - Kareem' },
  { id: 'zh_CN-huayan-medium', language: 'zh', label: 'Chinese (CN) - Huayan' },
  { id: 'ja_JP-kokoro-medium', language: 'ja', label: 'Japanese (JP) - Kokoro' },
  { id: 'ko_KR-kagayaki-medium', language: 'ko', label: 'Korean (KR) - Kagayaki' },
  { id: 'vi_VN-vivos-x_low', language: 'vi', label: 'Vietnamese (VN) - VIVOS' },
  { id: 'ka_GE-natia-medium', language: 'ka', label: 'Georgian (GE) - Natia' },
  { id: 'is_IS-bui-medium', language: 'is', label: 'Icelandic (IS) - Bui' },
  { id: 'ca_ES-upc_ona-medium', language: 'ca', label: 'Catalan (ES) - Ona' },
  { id: 'ne_NP-google-medium', language: 'ne', label: 'Nepali (NP) - Google' },
  { id: 'bn_BD-subhashini-medium', language: 'bn', label: 'Bengali (BD) - Subhashini' },
  { id: 'sw_CD-lanfrica-medium', language: 'sw', label: 'Swahili (CD) - Lanfrica' },
]

/** Returns a language's first voice, or undefined, because some languages have none. */
export const firstVoiceOf = (language: string): string | undefined =>
  voices.find((voice) => voice.language === language)?.id

/**
 * Returns the voices to choose from: those of the language, or the English ones if it has none. The
 * voice that is set at present is always among them.
 */
export function voicesFor(language: string, currentVoiceId: string): AgentVoiceOption[] {
  // For example, `hr` has no voice and becomes `en`, which gives five voices, while `sl` stays
  // `sl` and gives one.
  const voiceLanguage = firstVoiceOf(language) ? language : 'en'
  // `filter` makes a new array, so a caller that sorts or extends the result doesn't change the
  // table. The entries themselves are shared with it.
  const matchingVoices = voices.filter((voice) => voice.language === voiceLanguage)
  // An empty id means that no voice is set, so there is nothing to add. Without this check, the
  // list would start with a blank entry.
  if (!currentVoiceId || matchingVoices.some(({ id }) => id === currentVoiceId))
    return matchingVoices
  // The set voice belongs to another language or isn't in the table, so it is put in front. With
  // `sl` and `en_US-amy-medium` the result is Amy, then Artur. With `sl` and an unknown id such as
  // `my-voice`, it is an entry labelled `my-voice`, then Artur.
  return [
    voices.find(({ id }) => id === currentVoiceId) ?? {
      id: currentVoiceId,
      language,
      label: currentVoiceId,
    },
    ...matchingVoices,
  ]
}
