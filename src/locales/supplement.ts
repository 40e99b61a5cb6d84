/**
 * New texts go here, because the catalogs in `en/` to `sl/` have a fixed set of keys. `fullCatalog`
 * merges both.
 */

const en = {
  common: {
    all: 'All',
    language: 'Language',
    password: 'Password',
  },
  connect: {
    homeAway: "Your home can't be reached. Trying again…",
    emailOrUsername: 'Email or username',
  },
  settingsForm: {
    notLoaded:
      "The hub's settings could not be loaded ({reason}). You can't save changes until they are.",
    retry: 'Try again',
  },
  pool: {
    chemicalAlertLabel: 'Chemical Alert',
    setMaintenanceBtn: 'Set Maintenance',
  },
  savedFile: {
    place: 'Saved on this device: {path}',
    unsupported: "This app can't save files. Please open your home in a browser for that.",
  },
  valueHistory: {
    notDrawn: 'Last value. There are no numbers to chart for this period.',
  },
  views: {
    dashboardNew: {
      doneEditingButton: 'Done Editing',
    },
    scenes: {
      addSceneButton: 'Add Scene',
      cancelButton: 'Cancel',
      deleteButton: 'Delete',
    },
    security: {
      cancelButton: 'Cancel',
      noZonesConfigured: 'No security zones configured yet.',
    },
    media: {
      createButton: 'Create',
      membersLabel: '{count} member | {count} members',
      noAudioZonesTitle: 'No audio zones yet',
      noAudioZonesDescription: 'Create a zone to play music in several rooms.',
      noMediaPlayersTitle: 'No media players found',
      noMediaPlayersDescription: 'Add a media player integration to get started.',
      noLocalMediaMessage: 'No media found',
      pausedLabel: 'Paused',
    },
    account: {
      loggingOutButton: 'Logging out...',
      passwordMinLengthError: 'Password must be at least 8 characters',
      passwordsMismatchError: 'New passwords do not match',
      pinInDoubt:
        "Your home didn't respond, so the new PIN may already be active. Please set it again.",
      updatingButton: 'Updating...',
    },
    notifications: {
      deleteAllConfirm: 'Delete all notifications?',
      deleteButton: 'Delete',
      noNotificationsOfType: 'No notifications of this type',
    },
    settingsUsers: {
      generating: 'Generating...',
      installerDescription:
        'Generate a temporary account for an installer. This account will automatically expire.',
    },
    settingsBackup: {
      creating: 'Creating...',
    },
    settingsDevices: {
      searchDevices: 'Search devices...',
    },
    gallery: {
      noAlbumTitle: 'No albums yet',
      noAlbumDescription: 'Create an album to organize your photos and videos.',
      noAlbumItems: 'This album is empty',
      stillUploading:
        'Photos are still being uploaded. Close the window again to cancel the upload.',
    },
    timers: {
      createButton: 'Create Timer',
      deleteConfirm: 'Delete this timer?',
      hoursLabel: 'Hours',
      minutesLabel: 'Minutes',
      secondsLabel: 'Seconds',
    },
    playFrame: {
      clock: 'Clock',
      exit: 'Exit Play Mode',
      exitDescription: 'This device will no longer be paired with your home.',
    },
    forgottenPanel: {
      title: 'This device has to be paired again',
      text: "Your home no longer recognizes it. An administrator can create a new PIN under @:{'nav.settings'}, @:{'settingsNav.touchPanels'}.",
      pairAgain: 'Pair again',
    },
  },
}

/** The texts of the pool screens are in English only. */
type Translation = Omit<typeof en, 'pool'>

const es: Translation = {
  common: {
    all: 'todo',
    language: 'Idioma',
    password: 'Contraseña',
  },
  connect: {
    homeAway: 'No se puede acceder a su hogar. Reintentando…',
    emailOrUsername: 'Correo o nombre de usuario',
  },
  settingsForm: {
    notLoaded:
      'No se pudieron leer los ajustes del hub ({reason}). No se guarda nada hasta entonces.',
    retry: 'Reintentar',
  },
  savedFile: {
    place: 'Guardado en este dispositivo: {path}',
    unsupported:
      'Esta aplicación no puede guardar archivos. Abra su hogar en un navegador para ello.',
  },
  valueHistory: {
    notDrawn: 'Último valor. En este periodo no hay números que dibujar.',
  },
  views: {
    dashboardNew: {
      doneEditingButton: 'Terminar edición',
    },
    scenes: {
      addSceneButton: 'Agregar escena',
      cancelButton: 'Cancelar',
      deleteButton: 'Eliminar',
    },
    security: {
      cancelButton: 'Cancelar',
      noZonesConfigured: 'Aún no hay zonas de seguridad configuradas.',
    },
    media: {
      createButton: 'Crear',
      membersLabel: '{count} miembro | {count} miembros',
      noAudioZonesTitle: 'Aún no hay zonas de audio',
      noAudioZonesDescription: 'Cree una zona para reproducir música en varias habitaciones.',
      noMediaPlayersTitle: 'No se encontraron reproductores multimedia',
      noMediaPlayersDescription: 'Agregue una integración de reproductor multimedia para comenzar.',
      noLocalMediaMessage: 'No se encontró contenido multimedia',
      pausedLabel: 'En pausa',
    },
    account: {
      loggingOutButton: 'Cerrando sesión...',
      passwordMinLengthError: 'La contraseña debe tener al menos 8 caracteres',
      passwordsMismatchError: 'Las nuevas contraseñas no coinciden',
      pinInDoubt:
        'El hogar no ha respondido: puede que el nuevo PIN ya sea válido. Vuelva a establecerlo.',
      updatingButton: 'Actualizando...',
    },
    notifications: {
      deleteAllConfirm: '¿Eliminar todas las notificaciones?',
      deleteButton: 'Eliminar',
      noNotificationsOfType: 'No hay notificaciones de este tipo',
    },
    settingsUsers: {
      generating: 'Generando...',
      installerDescription:
        'Genere una cuenta temporal para un instalador. Esta cuenta expirará automáticamente.',
    },
    settingsBackup: {
      creating: 'Creando...',
    },
    settingsDevices: {
      searchDevices: 'Buscar dispositivos...',
    },
    gallery: {
      noAlbumTitle: 'Aún no hay álbumes',
      noAlbumDescription: 'Cree un álbum para organizar sus fotos y videos.',
      noAlbumItems: 'Este álbum está vacío',
      stillUploading:
        'Aún se están subiendo fotos. Para interrumpirlo, cierre la ventana otra vez.',
    },
    timers: {
      createButton: 'Crear temporizador',
      deleteConfirm: '¿Eliminar este temporizador?',
      hoursLabel: 'Horas',
      minutesLabel: 'Minutos',
      secondsLabel: 'Segundos',
    },
    playFrame: {
      clock: 'Reloj',
      exit: 'Salir del modo Play',
      exitDescription: 'Este dispositivo dejará de estar vinculado a su hogar.',
    },
    forgottenPanel: {
      title: 'Este dispositivo debe emparejarse de nuevo',
      text: "Su hogar ya no lo reconoce. Un administrador puede crear un PIN nuevo en @:{'nav.settings'}, @:{'settingsNav.touchPanels'}.",
      pairAgain: 'Emparejar de nuevo',
    },
  },
}

/**
 * Texts with an apostrophe, such as "n'ont pas", stand in double quotes so that it needs no
 * backslash. That matters beyond style: `textOf` hands a text that contains a backslash, `{`, `@`
 * or `|` to the library's compiler, and wraps the others in a function that returns them
 * unchanged. So "Réessayer" is never compiled, while `membersLabel` is. Its two forms are split at
 * the bar: a count of 1 gives "1 membre", a count of 3 gives "3 membres", and 0 takes the second
 * form too. The space before a colon or a question mark is French spelling.
 */
const fr: Translation = {
  common: {
    all: 'tout',
    language: 'Langue',
    password: 'Mot de passe',
  },
  connect: {
    homeAway: 'Votre maison est injoignable. Nouvelle tentative…',
    emailOrUsername: "E-mail ou nom d'utilisateur",
  },
  settingsForm: {
    notLoaded:
      "Les réglages du hub n'ont pas pu être lus ({reason}). Rien n'est enregistré d'ici là.",
    retry: 'Réessayer',
  },
  savedFile: {
    place: 'Enregistré sur cet appareil : {path}',
    unsupported:
      'Cette application ne peut pas enregistrer de fichiers. Ouvrez votre maison dans un navigateur pour cela.',
  },
  valueHistory: {
    notDrawn: 'Dernière valeur. Aucun nombre à afficher dans le graphique pour cette période.',
  },
  views: {
    dashboardNew: {
      doneEditingButton: 'Terminer la modification',
    },
    scenes: {
      addSceneButton: 'Ajouter une scène',
      cancelButton: 'Annuler',
      deleteButton: 'Supprimer',
    },
    security: {
      cancelButton: 'Annuler',
      noZonesConfigured: 'Aucune zone de sécurité configurée pour le moment.',
    },
    media: {
      createButton: 'Créer',
      membersLabel: '{count} membre | {count} membres',
      noAudioZonesTitle: 'Aucune zone audio pour le moment',
      noAudioZonesDescription: 'Créez une zone pour écouter de la musique dans plusieurs pièces.',
      noMediaPlayersTitle: 'Aucun lecteur multimédia trouvé',
      noMediaPlayersDescription: 'Ajoutez une intégration de lecteur multimédia pour commencer.',
      noLocalMediaMessage: 'Aucun média trouvé',
      pausedLabel: 'En pause',
    },
    account: {
      loggingOutButton: 'Déconnexion...',
      passwordMinLengthError: 'Le mot de passe doit contenir au moins 8 caractères',
      passwordsMismatchError: 'Les nouveaux mots de passe ne correspondent pas',
      pinInDoubt:
        "La maison n'a pas répondu : le nouveau code PIN est peut-être déjà valable. Veuillez le définir à nouveau.",
      updatingButton: 'Mise à jour...',
    },
    notifications: {
      deleteAllConfirm: 'Supprimer toutes les notifications ?',
      deleteButton: 'Supprimer',
      noNotificationsOfType: 'Aucune notification de ce type',
    },
    settingsUsers: {
      generating: 'Génération...',
      installerDescription:
        'Générez un compte temporaire pour un installateur. Ce compte expirera automatiquement.',
    },
    settingsBackup: {
      creating: 'Création...',
    },
    settingsDevices: {
      searchDevices: 'Rechercher des appareils...',
    },
    gallery: {
      noAlbumTitle: 'Aucun album pour le moment',
      noAlbumDescription: 'Créez un album pour organiser vos photos et vidéos.',
      noAlbumItems: 'Cet album est vide',
      stillUploading:
        "Des photos sont encore en cours d'envoi. Pour l'interrompre, fermez la fenêtre à nouveau.",
    },
    timers: {
      createButton: 'Créer une minuterie',
      deleteConfirm: 'Supprimer cette minuterie ?',
      hoursLabel: 'Heures',
      minutesLabel: 'Minutes',
      secondsLabel: 'Secondes',
    },
    playFrame: {
      clock: 'Horloge',
      exit: 'Quitter le mode Play',
      exitDescription: 'Cet appareil ne sera plus associé à votre maison.',
    },
    forgottenPanel: {
      title: 'Cet appareil doit être appairé à nouveau',
      text: "Votre maison ne le reconnaît plus. Un administrateur peut créer un nouveau code PIN dans @:{'nav.settings'}, @:{'settingsNav.touchPanels'}.",
      pairAgain: 'Appairer à nouveau',
    },
  },
}

/**
 * The sentence order differs from English in `forgottenPanel.text`: the two links stand in the
 * middle, and "eine neue PIN erstellen" follows them. This works because a link is replaced in
 * place by the text of its key. The links must stay next to each other with a comma and a space
 * between them, since the test looks for exactly that menu path. The test also wants no full stop
 * in `timers.secondsLabel`, because a missing text would show up as its dotted key. So "Sekunden"
 * passes, but an abbreviation such as "Sek." would fail. The user is addressed formally with
 * "Sie".
 */
const de: Translation = {
  common: {
    all: '(alle)',
    language: 'Sprache',
    password: 'Passwort',
  },
  connect: {
    homeAway: 'Ihr Zuhause ist nicht erreichbar. Neuer Versuch läuft…',
    emailOrUsername: 'E-Mail oder Benutzername',
  },
  settingsForm: {
    notLoaded:
      'Die Einstellungen des Hubs konnten nicht gelesen werden ({reason}). Bis dahin wird nichts gespeichert.',
    retry: 'Erneut versuchen',
  },
  savedFile: {
    place: 'Auf diesem Gerät gespeichert: {path}',
    unsupported:
      'Diese App kann keine Dateien speichern. Öffnen Sie Ihr Zuhause dafür in einem Browser.',
  },
  valueHistory: {
    notDrawn: 'Letzter Wert. In diesem Zeitraum gibt es keine Zahlen für ein Diagramm.',
  },
  views: {
    dashboardNew: {
      doneEditingButton: 'Bearbeitung beenden',
    },
    scenes: {
      addSceneButton: 'Szene hinzufügen',
      cancelButton: 'Abbrechen',
      deleteButton: 'Löschen',
    },
    security: {
      cancelButton: 'Abbrechen',
      noZonesConfigured: 'Noch keine Sicherheitszonen konfiguriert.',
    },
    media: {
      createButton: 'Erstellen',
      membersLabel: '{count} Mitglied | {count} Mitglieder',
      noAudioZonesTitle: 'Noch keine Audio-Zonen',
      noAudioZonesDescription: 'Erstellen Sie eine Zone, um in mehreren Räumen Musik abzuspielen.',
      noMediaPlayersTitle: 'Keine Media-Player gefunden',
      noMediaPlayersDescription: 'Fügen Sie eine Media-Player-Integration hinzu, um zu beginnen.',
      noLocalMediaMessage: 'Keine Medien gefunden',
      pausedLabel: 'Pausiert',
    },
    account: {
      loggingOutButton: 'Abmeldung läuft...',
      passwordMinLengthError: 'Das Passwort muss mindestens 8 Zeichen lang sein',
      passwordsMismatchError: 'Die neuen Passwörter stimmen nicht überein',
      pinInDoubt:
        'Ihr Zuhause hat nicht geantwortet: Die neue PIN gilt vielleicht schon. Bitte legen Sie sie noch einmal fest.',
      updatingButton: 'Aktualisiere...',
    },
    notifications: {
      deleteAllConfirm: 'Alle Benachrichtigungen löschen?',
      deleteButton: 'Löschen',
      noNotificationsOfType: 'Keine Benachrichtigungen dieses Typs',
    },
    settingsUsers: {
      generating: 'Generiere...',
      installerDescription:
        'Generieren Sie ein temporäres Konto für einen Installateur. Dieses Konto läuft automatisch ab.',
    },
    settingsBackup: {
      creating: 'Erstelle...',
    },
    settingsDevices: {
      searchDevices: 'Geräte suchen...',
    },
    gallery: {
      noAlbumTitle: 'Noch keine Alben',
      noAlbumDescription: 'Erstellen Sie ein Album, um Ihre Fotos und Videos zu ordnen.',
      noAlbumItems: 'Dieses Album ist leer',
      stillUploading:
        'Es werden noch Fotos hochgeladen. Um das abzubrechen, schließen Sie das Fenster noch einmal.',
    },
    timers: {
      createButton: 'Timer erstellen',
      deleteConfirm: 'Diesen Timer löschen?',
      hoursLabel: 'Stunden',
      minutesLabel: 'Minuten',
      secondsLabel: 'Sekunden',
    },
    playFrame: {
      clock: 'Uhr',
      exit: 'Play-Modus beenden',
      exitDescription: 'Dieses Gerät wird dann nicht mehr mit Ihrem Zuhause gekoppelt sein.',
    },
    forgottenPanel: {
      title: 'Dieses Gerät muss neu gekoppelt werden',
      text: "Ihr Zuhause erkennt es nicht mehr. Ein Administrator kann unter @:{'nav.settings'}, @:{'settingsNav.touchPanels'} eine neue PIN erstellen.",
      pairAgain: 'Neu koppeln',
    },
  },
}

/**
 * These texts address the user informally, as in "la tua casa", unlike the formal Spanish, French
 * and German ones, so new Italian texts should keep to that form. `settingsForm.retry` is used
 * beyond its own group: the UI kit's "Try again" is mapped to this key, so a change of "Riprova"
 * also shows up in the kit's components. In `forgottenPanel.text`, the braces and quotes mark
 * where each linked key ends. The comma and the full stop after them therefore remain part of the
 * sentence and don't become part of a key.
 */
const it: Translation = {
  common: {
    all: 'tutto',
    language: 'Lingua',
    password: 'Password',
  },
  connect: {
    homeAway: 'La tua casa non è raggiungibile. Nuovo tentativo in corso…',
    emailOrUsername: 'Email o nome utente',
  },
  settingsForm: {
    notLoaded:
      "Impossibile leggere le impostazioni dell'hub ({reason}). Fino ad allora non viene salvato nulla.",
    retry: 'Riprova',
  },
  savedFile: {
    place: 'Salvato su questo dispositivo: {path}',
    unsupported: 'Questa app non può salvare file. Per farlo, apri la tua casa in un browser.',
  },
  valueHistory: {
    notDrawn: 'Ultimo valore. Non ci sono numeri da mostrare nel grafico per questo periodo.',
  },
  views: {
    dashboardNew: {
      doneEditingButton: 'Fine modifica',
    },
    scenes: {
      addSceneButton: 'Aggiungi scena',
      cancelButton: 'Annulla',
      deleteButton: 'Elimina',
    },
    security: {
      cancelButton: 'Annulla',
      noZonesConfigured: 'Nessuna zona di sicurezza ancora configurata.',
    },
    media: {
      createButton: 'Crea',
      membersLabel: '{count} membro | {count} membri',
      noAudioZonesTitle: 'Nessuna zona audio ancora',
      noAudioZonesDescription: 'Crea una zona per riprodurre musica in più stanze.',
      noMediaPlayersTitle: 'Nessun lettore multimediale trovato',
      noMediaPlayersDescription: "Aggiungi l'integrazione di un lettore multimediale per iniziare.",
      noLocalMediaMessage: 'Nessun contenuto multimediale trovato',
      pausedLabel: 'In pausa',
    },
    account: {
      loggingOutButton: 'Uscita in corso...',
      passwordMinLengthError: 'La password deve contenere almeno 8 caratteri',
      passwordsMismatchError: 'Le nuove password non corrispondono',
      pinInDoubt:
        'La casa non ha risposto: il nuovo PIN potrebbe essere già valido. Impostalo di nuovo.',
      updatingButton: 'Aggiornamento...',
    },
    notifications: {
      deleteAllConfirm: 'Eliminare tutte le notifiche?',
      deleteButton: 'Elimina',
      noNotificationsOfType: 'Nessuna notifica di questo tipo',
    },
    settingsUsers: {
      generating: 'Generazione...',
      installerDescription:
        'Genera un account temporaneo per un installatore. Questo account scadrà automaticamente.',
    },
    settingsBackup: {
      creating: 'Creazione...',
    },
    settingsDevices: {
      searchDevices: 'Cerca dispositivi...',
    },
    gallery: {
      noAlbumTitle: 'Nessun album ancora',
      noAlbumDescription: 'Crea un album per organizzare le tue foto e i tuoi video.',
      noAlbumItems: 'Questo album è vuoto',
      stillUploading:
        'Il caricamento delle foto è ancora in corso. Per annullarlo, chiudi di nuovo la finestra.',
    },
    timers: {
      createButton: 'Crea timer',
      deleteConfirm: 'Eliminare questo timer?',
      hoursLabel: 'Ore',
      minutesLabel: 'Minuti',
      secondsLabel: 'Secondi',
    },
    playFrame: {
      clock: 'Orologio',
      exit: 'Esci dalla modalità Play',
      exitDescription: 'Questo dispositivo non sarà più associato alla tua casa.',
    },
    forgottenPanel: {
      title: 'Questo dispositivo deve essere associato di nuovo',
      text: "La tua casa non lo riconosce più. Un amministratore può creare un nuovo PIN in @:{'nav.settings'}, @:{'settingsNav.touchPanels'}.",
      pairAgain: 'Associa di nuovo',
    },
  },
}

/**
 * Slovenian nouns change their form for one, two, three or four, and more, but the test demands as
 * many plural forms as in English, which is two here. `membersLabel` therefore puts the number
 * behind a fixed word in its second form, which reads correctly with any number: 1 gives "1 član",
 * 2 gives "Članov: 2" and 5 gives "Članov: 5". A text with four forms would fail the test. The
 * word order is free, because only the set of placeholders is compared and not their position.
 */
const sl: Translation = {
  common: {
    all: 'vse',
    language: 'Jezik',
    password: 'Geslo',
  },
  connect: {
    homeAway: 'Vaš dom ni dosegljiv. Poskušamo znova…',
    emailOrUsername: 'E-pošta ali uporabniško ime',
  },
  settingsForm: {
    notLoaded:
      'Nastavitev vozlišča ni bilo mogoče prebrati ({reason}). Do takrat se nič ne shrani.',
    retry: 'Poskusi znova',
  },
  savedFile: {
    place: 'Shranjeno v tej napravi: {path}',
    unsupported: 'Ta aplikacija ne more shranjevati datotek. Za to odprite svoj dom v brskalniku.',
  },
  valueHistory: {
    notDrawn: 'Zadnja vrednost. V tem obdobju ni števil za graf.',
  },
  views: {
    dashboardNew: {
      doneEditingButton: 'Končaj urejanje',
    },
    scenes: {
      addSceneButton: 'Dodaj sceno',
      cancelButton: 'Prekliči',
      deleteButton: 'Izbriši',
    },
    security: {
      cancelButton: 'Prekliči',
      noZonesConfigured: 'Še ni nastavljenih varnostnih con.',
    },
    media: {
      createButton: 'Ustvari',
      membersLabel: '{count} član | Članov: {count}',
      noAudioZonesTitle: 'Še ni zvočnih con',
      noAudioZonesDescription: 'Ustvarite cono za predvajanje glasbe v več prostorih.',
      noMediaPlayersTitle: 'Ni najdenih medijskih predvajalnikov',
      noMediaPlayersDescription: 'Za začetek dodajte integracijo medijskega predvajalnika.',
      noLocalMediaMessage: 'Ni najdenih medijev',
      pausedLabel: 'Premor',
    },
    account: {
      loggingOutButton: 'Odjavljanje...',
      passwordMinLengthError: 'Geslo mora imeti vsaj 8 znakov',
      passwordsMismatchError: 'Novi gesli se ne ujemata',
      pinInDoubt: 'Dom se ni odzval, zato novi PIN morda že velja. Nastavite ga znova.',
      updatingButton: 'Posodabljanje...',
    },
    notifications: {
      deleteAllConfirm: 'Izbrišem vsa obvestila?',
      deleteButton: 'Izbriši',
      noNotificationsOfType: 'Ni obvestil te vrste',
    },
    settingsUsers: {
      generating: 'Generiranje...',
      installerDescription:
        'Ustvarite začasen račun za nameščevalca. Ta račun bo samodejno potekel.',
    },
    settingsBackup: {
      creating: 'Ustvarjanje...',
    },
    settingsDevices: {
      searchDevices: 'Iščite naprave...',
    },
    gallery: {
      noAlbumTitle: 'Še ni albumov',
      noAlbumDescription: 'Ustvarite album in organizirajte svoje fotografije in videoposnetke.',
      noAlbumItems: 'Ta album je prazen',
      stillUploading: 'Fotografije se še nalagajo. Če želite to prekiniti, znova zaprite okno.',
    },
    timers: {
      createButton: 'Ustvari časovnik',
      deleteConfirm: 'Izbrišem ta časovnik?',
      hoursLabel: 'Ure',
      minutesLabel: 'Minute',
      secondsLabel: 'Sekunde',
    },
    playFrame: {
      clock: 'Ura',
      exit: 'Izhod iz načina Play',
      exitDescription: 'Ta naprava ne bo več povezana z vašim domom.',
    },
    forgottenPanel: {
      title: 'To napravo je treba znova seznaniti',
      text: "Vaš dom je ne prepozna več. Administrator lahko ustvari novo kodo PIN v razdelku @:{'nav.settings'}, @:{'settingsNav.touchPanels'}.",
      pairAgain: 'Znova seznani',
    },
  },
}

/**
 * The shorthand makes the name of each constant its key here, and these keys are the locale codes,
 * so renaming a constant also changes the code under which its texts are found. A new text starts
 * in `en`: the type check then reports the five other languages until each has the key. Only a
 * group that `Translation` omits, as it does `pool`, can stay in English alone. The entries thus
 * differ in shape, and code that reads `pool` can rely on it only in `en`.
 */
export const supplement = { en, es, fr, de, it, sl }
