/* Common rooms of homes and other buildings, in the order in which the dialog shows them. */

export const languages = { en: 'English', sl: 'Slovenščina' }
/**
 * A new language here makes `names` incomplete for the compiler wherever a `Record<Language,
 * string>` is built, including the mapping below and the rooms with a typed name. `Row` then needs
 * another column too. The names in `buildings` aren't tied to this type, so they have to be
 * extended by hand.
 */
export type Language = keyof typeof languages

/**
 * Planned rooms take over everything except `buildingTypes`, and they share the `names` object
 * with the template, so changing it there would change the template as well.
 */
export interface RoomTemplate {
  /**
   * Identifies the template, and presets refer to it. It must be unique, must not contain a space
   * because presets are split at spaces, and must not be empty because an empty key marks a room
   * whose name was typed.
   */
  key: string
  /**
   * Not unique: `home_office` and `office` are both "Pisarna" in Slovenian, so compare templates
   * by `key`.
   */
  names: Record<Language, string>
  icon: string
  /** Null for places outdoors. */
  floorNumber: number | null
  /**
   * The buildings for which the room is common, which is wider than the preset: `pantry` belongs
   * to `home` but isn't in its preset.
   */
  buildingTypes: BuildingType[]
}

/**
 * Only the positions count, the labels are just for reading. English and Slovenian are both plain
 * strings, so the compiler doesn't notice if they are swapped. The last column holds keys of
 * `buildings`, separated by single spaces.
 */
type Row = [
  key: string,
  english: string,
  slovenian: string,
  icon: string,
  floorNumber: number | null,
  buildingTypes: string,
]

/**
 * The order of the rows is also the order of the results of `presetOf`. Floors count from 0, with
 * -1 for rooms below and null for places such as the garden. Every key in a building's preset has
 * a row here that also lists that building; keep both in step when renaming or removing a room.
 */
const rows: Row[] = [
  ['entrance_hall', 'Entrance Hall', 'Veža', 'home', 0, 'home house'],
  ['living_room', 'Living Room', 'Dnevna', 'home', 0, 'home house'],
  ['dining_room', 'Dining Room', 'Jedilnica', 'home', 0, 'home house'],
  ['kitchen', 'Kitchen', 'Kuhinja', 'kitchen', 0, 'home house hotel'],
  ['pantry', 'Pantry', 'Shramba', 'inventory_2', 0, 'home house'],
  ['family_room', 'Family Room', 'Družinska', 'groups', 0, 'home house'],
  ['study', 'Study', 'Delovna', 'menu_book', 0, 'home house'],
  ['home_office', 'Home Office', 'Pisarna', 'laptop_mac', 0, 'home house'],
  ['library', 'Library', 'Knjižnica', 'menu_book', 0, 'home house school'],
  ['master_bedroom', 'Master Bedroom', 'Glavna spalnica', 'king_bed', 1, 'home house'],
  ['bedroom', 'Bedroom', 'Spalnica', 'bed', 1, 'home house'],
  ['bedroom_2', 'Bedroom 2', 'Spalnica 2', 'bed', 1, 'home house'],
  ['bedroom_3', 'Bedroom 3', 'Spalnica 3', 'bed', 1, 'home house'],
  ['bedroom_4', 'Bedroom 4', 'Spalnica 4', 'bed', 1, 'house'],
  ['guest_bedroom', 'Guest Bedroom', 'Gostinska spalnica', 'bed', 1, 'house'],
  ['kids_room', 'Kids Room', 'Otroška', 'toys', 1, 'home house'],
  ['master_bathroom', 'Master Bathroom', 'Glavna kopalnica', 'shower', 1, 'house'],
  ['bathroom', 'Bathroom', 'Kopalnica', 'shower', 0, 'home house'],
  ['powder_room', 'Powder Room', 'Stranišče', 'wc', 0, 'house'],
  ['laundry', 'Laundry Room', 'Pralnica', 'local_laundry_service', 0, 'home house hotel'],
  ['garage', 'Garage', 'Garaža', 'garage', 0, 'home house'],
  ['workshop', 'Workshop', 'Delavnica', 'build', 0, 'house'],
  ['storage', 'Storage Room', 'Skladišče', 'inventory_2', 0, 'home house office school hospital'],
  ['utility_room', 'Utility Room', 'Tehnika', 'settings', 0, 'house'],
  ['basement', 'Basement', 'Klet', 'warehouse', -1, 'house'],
  ['wine_cellar', 'Wine Cellar', 'Vinska klet', 'wine_bar', -1, 'house hotel'],
  ['home_theater', 'Home Theater', 'Domači kino', 'theaters', -1, 'house'],
  ['game_room', 'Game Room', 'Igralnica', 'sports_esports', -1, 'house'],
  ['gym', 'Gym', 'Telovadnica', 'fitness_center', -1, 'house hotel'],
  ['patio', 'Patio', 'Terasa', 'deck', null, 'home house'],
  ['balcony', 'Balcony', 'Balkon', 'balcony', 1, 'home house'],
  ['terrace', 'Terrace', 'Streha', 'roofing', 2, 'house'],
  ['garden', 'Garden', 'Vrt', 'yard', null, 'home house'],
  ['pool_area', 'Pool Area', 'Bazen', 'pool', null, 'house hotel'],
  ['hallway', 'Hallway', 'Hodnik', 'route', 0, 'home house office school hospital'],
  ['attic', 'Attic', 'Podstrešje', 'roofing', 2, 'house'],
  ['reception', 'Reception', 'Recepcija', 'support_agent', 0, 'office hospital hotel'],
  ['office', 'Office', 'Pisarna', 'domain', 0, 'office school hospital'],
  ['meeting_room', 'Meeting Room', 'Seja soba', 'meeting_room', 0, 'office hotel'],
  ['conference_room', 'Conference Room', 'Konferenčna soba', 'groups', 0, 'office hotel'],
  ['break_room', 'Break Room', 'Počivalnica', 'coffee', 0, 'office'],
  ['restroom', 'Restroom', 'Stranišče', 'wc', 0, 'office school'],
  ['server_room', 'Server Room', 'Strežniška soba', 'dns', 0, 'office'],
  ['classroom', 'Classroom', 'Učilnica', 'class', 0, 'school'],
  ['cafeteria', 'Cafeteria', 'Menza', 'lunch_dining', 0, 'school'],
  ['gymnasium', 'Gymnasium', 'Telovadnica', 'sports_basketball', 0, 'school'],
  ['laboratory', 'Laboratory', 'Laboratorij', 'biotech', 0, 'school hospital'],
  ['playground', 'Playground', 'Igrišče', 'attractions', null, 'school'],
  ['lobby', 'Lobby', 'Avla', 'apartment', 0, 'hotel'],
  ['guest_room', 'Guest Room', 'Gostinska soba', 'hotel', 1, 'hotel'],
  ['suite', 'Suite', 'Apartma', 'king_bed', 1, 'hotel'],
  ['restaurant', 'Restaurant', 'Restavracija', 'restaurant', 0, 'hotel'],
  ['bar', 'Bar', 'Bar', 'local_bar', 0, 'hotel'],
  ['spa', 'Spa', 'Spa', 'spa', 0, 'hotel'],
  ['waiting_room', 'Waiting Room', 'Čakalnica', 'event_seat', 0, 'hospital'],
  ['examination_room', 'Examination Room', 'Ordinacija', 'medical_services', 0, 'hospital'],
  ['operating_room', 'Operating Room', 'Operacijska dvorana', 'surgical', 1, 'hospital'],
  ['pharmacy', 'Pharmacy', 'Lekarna', 'local_pharmacy', 0, 'hospital'],
  ['patient_room', 'Patient Room', 'Bolniška soba', 'hotel', 1, 'hospital'],
  ['intensive_care', 'Intensive Care', 'Intenzivna nega', 'monitor_heart', 1, 'hospital'],
  ['emergency', 'Emergency', 'Urgenca', 'emergency', 0, 'hospital'],
]

/**
 * The property names are the words used in the last column of `rows`. A preset is a list of
 * template keys separated by single spaces, and its order has no effect on the result.
 */
export const buildings = {
  home: {
    names: { en: 'Home', sl: 'Dom' },
    preset: 'living_room kitchen bedroom bathroom hallway',
  },
  house: {
    names: { en: 'House', sl: 'Hiša' },
    preset:
      'entrance_hall living_room dining_room kitchen master_bedroom bedroom_2 bathroom garage garden',
  },
  office: {
    names: { en: 'Office', sl: 'Pisarna' },
    preset: 'reception office meeting_room conference_room break_room restroom server_room storage',
  },
  school: {
    names: { en: 'School', sl: 'Šola' },
    preset: 'classroom library cafeteria gymnasium laboratory office restroom playground',
  },
  hotel: {
    names: { en: 'Hotel', sl: 'Hotel' },
    preset: 'lobby guest_room suite restaurant bar spa gym pool_area meeting_room laundry',
  },
  hospital: {
    names: { en: 'Hospital', sl: 'Bolnišnica' },
    preset:
      'reception waiting_room examination_room operating_room laboratory pharmacy patient_room intensive_care emergency',
  },
}
/**
 * Follows the keys of `buildings`, so a new building is accepted as a type without a change here.
 */
export type BuildingType = keyof typeof buildings

/**
 * Built once when the module loads. 'home house hotel' becomes ['home', 'house', 'hotel']. The
 * cast isn't checked, so a misspelled building in a row compiles and simply never matches.
 */
export const roomTemplates: RoomTemplate[] = rows.map(
  ([key, en, sl, icon, floorNumber, buildingTypes]) => ({
    key,
    names: { en, sl },
    icon,
    floorNumber,
    buildingTypes: buildingTypes.split(' ') as BuildingType[],
  }),
)

/** Returns the rooms that nearly every building of this type has. */
export function presetOf(type: BuildingType): RoomTemplate[] {
  // Splitting makes the comparison use whole keys. Searching the string itself would also find
  // `bedroom` inside `master_bedroom` and add it to the preset of a house.
  const keys = buildings[type].preset.split(' ')
  // Filtering the templates gives table order: the school preset starts with `classroom`, but
  // `library` comes first in the result. A key without a template is left out silently. The array
  // is new, but its items are the shared templates.
  return roomTemplates.filter(({ key }) => keys.includes(key))
}
