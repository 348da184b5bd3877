/**
 * The form's own texts, side by side in English, Hindi and French. Names in braces are filled by the form.
 * A row without a Hindi or French text shows in English.
 */
const texts = {
  // progress and navigation
  sectionProgress: ['Section {current} of {total}', 'भाग {current}, कुल {total}', 'Section {current} sur {total}'],
  sections: ['Sections', 'भाग', 'Sections'],
  sectionsDone: ['{count} done', '{count} पूरे', '{count} terminées'],
  sectionsRemaining: ['{count} left', '{count} बाकी', '{count} restantes'],
  moreSectionsNote: [
    'More sections appear as you answer',
    'जवाब देने पर और भाग दिखेंगे',
    "D'autres sections apparaissent selon vos réponses",
  ],
  noQuestionsHere: [
    'No questions on this page apply to this death. Go on to the next page.',
    'इस मृत्यु के लिए इस पन्ने पर कोई सवाल नहीं है। अगले पन्ने पर जाएँ।',
    'Aucune question de cette page ne concerne ce décès. Passez à la page suivante.',
  ],
  close: ['Close', 'बंद करें', 'Fermer'],
  back: ['Back', 'पीछे', 'Retour'],
  saveDraft: ['Save draft', 'ड्राफ़्ट सेव करें', 'Enregistrer le brouillon'],
  saving: ['Saving…', 'सेव हो रहा है…', 'Enregistrement…'],
  next: ['Next', 'आगे', 'Suivant'],
  complete: ['Complete', 'पूरा करें', 'Terminer'],
  draftSaved: ['Draft saved', 'ड्राफ़्ट सेव हुआ', 'Brouillon enregistré'],
  draftSaveFailed: ['Draft could not be saved', 'ड्राफ़्ट सेव नहीं हो सका', "Le brouillon n'a pas pu être enregistré"],
  draftId: ['Draft not saved yet', 'ड्राफ़्ट अभी सेव नहीं हुआ', 'Brouillon pas encore enregistré'],
  answeredQuestions: ['{count} answered questions', '{count} सवालों के जवाब दिए', '{count} questions avec réponse'],
  answerPreview: ['Answer preview', 'जवाबों की झलक', 'Aperçu des réponses'],
  previewIntro: [
    'Review the answers entered so far. Return to the form to make changes.',
    'अब तक दिए गए जवाब देख लें। कुछ बदलना हो तो फ़ॉर्म पर लौटें।',
    'Relisez les réponses saisies. Revenez au formulaire pour les modifier.',
  ],
  noAnswers: [
    'No answers have been entered yet.',
    'अभी कोई जवाब नहीं भरा गया है।',
    "Aucune réponse n'a encore été saisie.",
  ],
  backToForm: ['Back to form', 'फ़ॉर्म पर लौटें', 'Retour au formulaire'],
  previewAnswers: ['Preview answers', 'जवाब देखें', 'Voir les réponses'],

  // numbers and units
  decrease: ['Decrease', 'घटाएँ', 'Diminuer'],
  increase: ['Increase', 'बढ़ाएँ', 'Augmenter'],
  unitDays: ['days', 'दिन', 'jours'],
  unitMonths: ['months', 'महीने', 'mois'],
  unitYears: ['years', 'साल', 'ans'],
  unitDay: ['day', 'दिन', 'jour'],
  unitMonth: ['month', 'महीना', 'mois'],
  unitYear: ['year', 'साल', 'an'],
  unitHours: ['hours', 'घंटे', 'heures'],
  unitMinutes: ['minutes', 'मिनट', 'minutes'],
  unitWeeks: ['weeks', 'हफ़्ते', 'semaines'],
  unitGrams: ['grammes', 'ग्राम', 'grammes'],

  // labels
  interviewer: ['Interviewer', 'इंटरव्यूअर', 'Enquêteur'],
  interviewerInstruction: ['Interviewer instruction', 'इंटरव्यूअर के लिए निर्देश', "Consigne pour l'enquêteur"],

  // dates
  dateFormatHint: [
    'DD-MMM-YYYY, for example 16-Jul-1986',
    'दिन-माह-वर्ष (DD-MMM-YYYY), जैसे 16-जुल-1986',
    'JJ-MMM-AAAA, par exemple 16-juil.-1986',
  ],
  day: ['Day', 'दिन', 'Jour'],
  month: ['Month', 'महीना', 'Mois'],
  year: ['Year', 'साल', 'Année'],
  openCalendar: ['Open calendar', 'कैलेंडर खोलें', 'Ouvrir le calendrier'],
  fourDigitYear: [
    'Enter a four-digit year, for example 2026',
    'साल चार अंकों में भरें, जैसे 2026',
    "Saisissez l'année en quatre chiffres, par exemple 2026",
  ],
  invalidDate: [
    'Enter the date as {format}, for example {example}',
    'तारीख {format} की तरह भरें, जैसे {example}',
    'Saisissez la date au format {format}, par exemple {example}',
  ],
  openingCalendar: ['Opening calendar…', 'कैलेंडर खुल रहा है…', 'Ouverture du calendrier…'],
  selectDate: ['Select date', 'तारीख चुनें', 'Choisir la date'],
  selectYear: ['Select year', 'साल चुनें'],

  // validation
  requiredShort: ['This question is required.', 'इस सवाल का जवाब ज़रूरी है।', 'Cette question est obligatoire.'],
  required: ['{label} is required', '{label}: जवाब ज़रूरी है', '{label} : réponse obligatoire'],
  invalidType: [
    '{name} must be a valid {dataType} value',
    '{name} का मान सही {dataType} होना चाहिए',
    '{name} doit être une valeur {dataType} valide',
  ],
  invalidChoice: [
    '{name} contains a value outside its WHO choice list',
    '{name} में ऐसा मान है जो WHO की विकल्प सूची में नहीं है',
    '{name} contient une valeur absente de sa liste de choix OMS',
  ],
  invalidConstraint: [
    '{name} does not satisfy its WHO constraint',
    '{name} का जवाब WHO की शर्त पूरी नहीं करता',
    '{name} ne respecte pas sa contrainte OMS',
  ],

  // confirmation
  confirm: ['Confirm', 'पुष्टि करें', 'Confirmer'],
  confirmed: ['Confirmed', 'पुष्टि हो गई', 'Confirmé'],
  yes: ['Yes', 'हाँ', 'Oui'],
  no: ['No', 'नहीं', 'Non'],

  // audio
  audioUnavailable: [
    "Recording isn't available here yet — capture it in the ODK app or note it in the narrative.",
    'यहाँ अभी रिकॉर्डिंग नहीं हो सकती — ODK ऐप में रिकॉर्ड करें या विवरण में लिखें।',
    "L'enregistrement n'est pas encore possible ici — faites-le dans l'application ODK ou notez-le dans le récit.",
  ],
  recorded: ['Recorded', 'रिकॉर्ड हुआ', 'Enregistré'],
  startingMicrophone: ['Starting microphone…', 'माइक्रोफ़ोन चालू हो रहा है…', 'Démarrage du microphone…'],
  stopAndSaveRecording: ['Stop and save recording', 'रोकें और रिकॉर्डिंग सेव करें', "Arrêter et garder l'enregistrement"],
  savingRecording: ['Saving recording…', 'रिकॉर्डिंग सेव हो रही है…', "Sauvegarde de l'enregistrement…"],
  cancelRecording: ['Cancel recording'],
  recordingTime: ['Recording time'],
  pauseRecording: ['Pause', 'थोड़ा रोकें', 'Pause'],
  resumeRecording: ['Resume', 'जारी रखें', 'Reprendre'],
  recordingPaused: ['Paused', 'रुकी हुई है', 'En pause'],
  recordingLeft: ['left', 'बाकी', 'restant'],
  replaceAudio: ['Replace audio', 'फिर से रिकॉर्ड करें', "Remplacer l'audio"],
  recordAudio: ['Record audio', 'ऑडियो रिकॉर्ड करें', "Enregistrer l'audio"],
  microphonePermissionDenied: [
    'Microphone permission was denied. Allow microphone access in the browser and try again.',
    'माइक्रोफ़ोन की अनुमति नहीं मिली। ब्राउज़र में माइक्रोफ़ोन की अनुमति दें और फिर से कोशिश करें।',
    "L'accès au microphone a été refusé. Autorisez-le dans le navigateur et réessayez.",
  ],
  audioRecordingFailed: [
    'Audio recording failed. Please try again.',
    'ऑडियो रिकॉर्ड नहीं हो सका। फिर से कोशिश करें।',
    "L'enregistrement audio a échoué. Veuillez réessayer.",
  ],
  loadingAudio: ['Loading recording…'],
  savedAudioLoadFailed: [
    'The saved recording could not be loaded. If it keeps failing, choose Replace audio to record it again.',
  ],
  removeRecording: ['Delete recording', 'रिकॉर्डिंग हटाएँ', "Supprimer l'enregistrement"],
  confirmReplaceRecording: [
    'Replace the saved recording? The current recording will be deleted.',
    'सेव की हुई रिकॉर्डिंग बदलें? मौजूदा रिकॉर्डिंग हट जाएगी।',
    "Remplacer l'enregistrement ? L'enregistrement actuel sera supprimé.",
  ],
  confirmRemoveRecording: [
    'Delete this recording? This cannot be undone.',
    'यह रिकॉर्डिंग हटाएँ? यह वापस नहीं आएगी।',
    'Supprimer cet enregistrement ? Cette action est irréversible.',
  ],
  keepRecording: ['Cancel', 'रद्द करें', 'Annuler'],
  replaceRecordingAction: ['Replace', 'बदलें', 'Remplacer'],
  deleteRecordingAction: ['Delete', 'हटाएँ', 'Supprimer'],

  // images
  imageUnavailable: [
    "Photos can't be attached here yet — capture them in the ODK app or note them in the narrative.",
    'यहाँ अभी फ़ोटो नहीं जोड़ी जा सकतीं — ODK ऐप में लें या विवरण में लिखें।',
    "Les photos ne peuvent pas encore être jointes ici — prenez-les dans l'application ODK ou notez-les dans le récit.",
  ],
  selectedImage: ['Selected image', 'चुनी हुई फ़ोटो', 'Image sélectionnée'],
  savedImageLoadFailed: [
    'The saved image could not be loaded. If it keeps failing, choose Replace image to add it again.',
    'सेव की हुई फ़ोटो लोड नहीं हो सकी। बार-बार ऐसा हो तो "फ़ोटो बदलें" चुनकर फिर से जोड़ें।',
    "L'image enregistrée n'a pas pu être chargée. Si le problème persiste, choisissez Remplacer l'image pour l'ajouter à nouveau.",
  ],
  openingCamera: ['Opening camera…', 'कैमरा खुल रहा है…', "Ouverture de l'appareil photo…"],
  camera: ['Camera', 'कैमरा', 'Appareil photo'],
  openingImages: ['Opening images…', 'फ़ोटो खुल रही हैं…', 'Ouverture des images…'],
  replaceImage: ['Replace image', 'फ़ोटो बदलें', "Remplacer l'image"],
  chooseImage: ['Choose image', 'फ़ोटो चुनें', 'Choisir une image'],
  rotate: ['Rotate', 'घुमाएँ', 'Pivoter'],
  viewFullScreen: ['View full screen', 'पूरी स्क्रीन पर देखें', 'Voir en plein écran'],
  closeImage: ['Close', 'बंद करें', 'Fermer'],
  scanDocument: ['Scan document', 'दस्तावेज़ स्कैन करें', 'Numériser un document'],
  openingScanner: ['Opening scanner…', 'स्कैनर खुल रहा है…', 'Ouverture du scanner…'],
  blurryPhoto: [
    'This photo looks blurry. Retake?',
    'यह फ़ोटो धुंधली लग रही है। फिर से लें?',
    'Cette photo semble floue. La reprendre ?',
  ],
  retakePhoto: ['Retake', 'फिर से लें', 'Reprendre'],
  keepPhoto: ['Keep', 'रखें', 'Garder'],
  removeImage: ['Remove image', 'फ़ोटो हटाएँ', "Retirer l'image"],

  // other controls
  scanBarcode: ['Scan'],
  getLocation: ['Get location'],
  updateLocation: ['Update location'],
  sign: ['Sign'],
  reSign: ['Re-sign'],
  draw: ['Draw'],
  redraw: ['Redraw'],

  // files and attachment errors
  fileUnavailable: [
    "Files can't be attached here yet — attach them in the ODK app or note them in the narrative.",
    'यहाँ अभी फ़ाइलें नहीं जोड़ी जा सकतीं — ODK ऐप में जोड़ें या विवरण में लिखें।',
    "Les fichiers ne peuvent pas encore être joints ici — joignez-les dans l'application ODK ou notez-les dans le récit.",
  ],
  attachment: ['attachment', 'अटैचमेंट', 'pièce jointe'],
  pdf: ['PDF', 'PDF', 'PDF'],
  openingFiles: ['Opening files…', 'फ़ाइलें खुल रही हैं…', 'Ouverture des fichiers…'],
  replaceAttachment: ['Replace {kind}', '{kind} बदलें', 'Remplacer : {kind}'],
  openAttachment: ['Open {kind}', '{kind} खोलें', 'Ouvrir : {kind}'],
  chooseAttachment: ['Choose {kind}', '{kind} चुनें', 'Choisir : {kind}'],
  removeAttachment: ['Remove {kind}', '{kind} हटाएँ', 'Retirer : {kind}'],
  confirmRemoveAttachment: [
    'Delete this {kind}? It cannot be recovered.',
    '{kind} हटाएँ? इसे वापस नहीं लाया जा सकता।',
    'Supprimer : {kind} ? Cette action est irréversible.',
  ],
  keepAttachment: ['Keep {kind}', '{kind} रखें', 'Garder : {kind}'],
  attachmentProcessingFailed: [
    'The selected attachment could not be processed and was discarded.',
    'चुनी हुई फ़ाइल तैयार नहीं हो सकी और उसे छोड़ दिया गया।',
    "La pièce jointe choisie n'a pas pu être traitée et a été écartée.",
  ],
  imageInputTooLarge: [
    'Choose an image smaller than 10 MB.',
    '10 MB से छोटी फ़ोटो चुनें।',
    'Choisissez une image de moins de 10 Mo.',
  ],
  imageTypeNotAllowed: [
    'Choose a valid JPEG or PNG image. Renamed and unsupported files are not accepted.',
    'सही JPEG या PNG फ़ोटो चुनें। नाम बदली हुई या दूसरी तरह की फ़ाइलें नहीं ली जातीं।',
    'Choisissez une image JPEG ou PNG valide. Les fichiers renommés ou non pris en charge sont refusés.',
  ],
  imageDimensionsInvalid: [
    'This image has invalid dimensions and cannot be used.',
    'इस फ़ोटो का आकार सही नहीं है, इसलिए यह नहीं ली जा सकती।',
    'Les dimensions de cette image ne sont pas valides ; elle ne peut pas être utilisée.',
  ],
  imageDimensionsTooLarge: [
    'This image has too many pixels. Choose a smaller image or retake the photograph.',
    'यह फ़ोटो बहुत बड़ी है। छोटी फ़ोटो चुनें या फिर से लें।',
    'Cette image a trop de pixels. Choisissez une image plus petite ou reprenez la photo.',
  ],
  imageDecodeFailed: [
    'This file could not be decoded as a safe image.',
    'यह फ़ाइल फ़ोटो के रूप में नहीं खुल सकी।',
    "Ce fichier n'a pas pu être lu comme une image sûre.",
  ],
  imageOutputInvalid: [
    'The processed image could not be verified as a JPEG.',
    'तैयार की गई फ़ोटो JPEG के रूप में जाँची नहीं जा सकी।',
    "L'image traitée n'a pas pu être vérifiée comme JPEG.",
  ],
  imageOutputTooLarge: [
    'This image could not be reduced below 2 MB. Retake it at a lower resolution.',
    'यह फ़ोटो 2 MB से छोटी नहीं हो सकी। कम रिज़ॉल्यूशन पर फिर से लें।',
    "Cette image n'a pas pu être réduite à moins de 2 Mo. Reprenez-la avec une résolution plus basse.",
  ],
  imageProcessingUnavailable: [
    'Image processing is unavailable. The original image was not saved.',
    'फ़ोटो तैयार करने की सुविधा उपलब्ध नहीं है। असली फ़ोटो सेव नहीं की गई।',
    "Le traitement d'images est indisponible. L'image d'origine n'a pas été enregistrée.",
  ],
  attachmentStorageFailed: [
    'The processed attachment could not be saved on this device.',
    'तैयार की गई फ़ाइल इस डिवाइस पर सेव नहीं हो सकी।',
    "La pièce jointe traitée n'a pas pu être enregistrée sur cet appareil.",
  ],
  attachmentNotStored: [
    'This could not be saved, but it is still here. Free some space (delete photos, videos or apps), then save it again.',
    'यह सेव नहीं हो सका, पर अभी यहीं है। जगह खाली करें (फ़ोटो, वीडियो या ऐप हटाएँ), फिर दोबारा सेव करें।',
    "Ceci n'a pas pu être sauvegardé, mais est encore là. Libérez de la place (photos, vidéos ou applications), puis sauvegardez à nouveau.",
  ],
  saveAttachmentAgain: ['Save again', 'दोबारा सेव करें', 'Sauvegarder à nouveau'],
  deviceFull: [
    'There is too little room on this phone for a recording. Free some space (delete photos, videos or apps), then try again.',
    'रिकॉर्डिंग के लिए इस फ़ोन में जगह कम है। जगह खाली करें (फ़ोटो, वीडियो या ऐप हटाएँ), फिर कोशिश करें।',
    "Il n'y a pas assez de place sur ce téléphone pour un enregistrement. Libérez-en (photos, vidéos ou applications), puis réessayez.",
  ],
  pdfInputTooLarge: ['Choose a PDF smaller than 5 MB.', '5 MB से छोटी PDF चुनें।', 'Choisissez un PDF de moins de 5 Mo.'],
  pdfTypeNotAllowed: [
    'Choose a valid PDF. Renamed and unsupported files are not accepted.',
    'सही PDF चुनें। नाम बदली हुई या दूसरी तरह की फ़ाइलें नहीं ली जातीं।',
    'Choisissez un PDF valide. Les fichiers renommés ou non pris en charge sont refusés.',
  ],
  pdfRenderFailed: [
    'This PDF could not be safely converted to page images and was discarded.',
    'यह PDF सुरक्षित रूप से पेज की फ़ोटो में नहीं बदल सकी और उसे छोड़ दिया गया।',
    "Ce PDF n'a pas pu être converti en images de pages de façon sûre et a été écarté.",
  ],
  pdfTooManyPages: [
    'This PDF has too many pages. Select a document with no more than 10 pages.',
    'इस PDF में बहुत ज़्यादा पेज हैं। ज़्यादा से ज़्यादा 10 पेज का दस्तावेज़ चुनें।',
    'Ce PDF a trop de pages. Choisissez un document de 10 pages au plus.',
  ],
  pdfOutputTooLarge: [
    'The converted PDF pages are too large and were discarded.',
    'PDF से बने पेज बहुत बड़े हैं और उन्हें छोड़ दिया गया।',
    'Les pages converties du PDF sont trop volumineuses et ont été écartées.',
  ],
  pdfProcessingUnavailable: [
    'PDF conversion is unavailable. The original PDF was not saved.',
    'PDF बदलने की सुविधा उपलब्ध नहीं है। असली PDF सेव नहीं की गई।',
    "La conversion des PDF est indisponible. Le PDF d'origine n'a pas été enregistré.",
  ],

  // problem list
  problemsTitle: ['Problems to fix', 'ठीक करने की बातें'],
  problemsCount: ['{count} problems', '{count} समस्याएँ'],
  problemsNone: ['No problems found.', 'कोई समस्या नहीं मिली।'],
  problemGo: ['Go', 'जाएँ'],
  problemGeneral: ['General', 'सामान्य'],
  problemHiddenBy: [
    'This question is hidden because of your answer to “{question}”. Showing that question instead.',
    'यह सवाल “{question}” के आपके जवाब के कारण छिपा है। उसकी जगह वही सवाल दिखाया जा रहा है।',
  ],

  // date assistance
  assistSuggested: ['Suggested from the dates', 'तारीखों से सुझाया गया'],
  assistCalculated: ['Calculated from the dates', 'तारीखों से निकाला गया'],
  assistEstimate: ['Estimate from the years', 'सालों से अनुमान'],
  assistEstimatedFromDates: ['Estimated from the dates', 'तारीखों से अनुमान'],
  assistRange: ['The dates suggest about {from} to {to}', 'तारीखों के हिसाब से लगभग {from} से {to}'],
  assistMismatch: [
    'The dates suggest {suggested}. Keep {entered}?',
    'तारीखों के हिसाब से {suggested} होना चाहिए। {entered} ही रखें?',
  ],
  assistKeep: ['Keep', 'रखें'],
  assistUseSuggestion: ['Use suggestion', 'सुझाव लें'],
  assistAbout: ['about {value}', 'लगभग {value}'],

  // age fixes
  fixToNeonate: [
    '{days} days is a neonate’s age. Switch age group to Neonate?',
    '{days} दिन नवजात की उम्र है। आयु वर्ग नवजात करें?',
  ],
  fixToNeonateAction: ['Switch to Neonate', 'नवजात करें'],
  fixToMonths: [
    'Ages over 60 days are reported in months. Switch the unit to months?',
    '60 दिन से ज़्यादा की उम्र महीनों में लिखी जाती है। महीने चुनें?',
  ],
  fixToMonthsAction: ['Switch to months', 'महीने करें'],
  fixToAdult: [
    '{years} years is an adult’s age. Switch age group to Adult?',
    '{years} साल वयस्क की उम्र है। आयु वर्ग वयस्क करें?',
  ],
  fixToAdultAction: ['Switch to Adult', 'वयस्क करें'],
  fixToChild: [
    '{days} days is older than a neonate. Switch age group to Child?',
    '{days} दिन नवजात से ज़्यादा उम्र है। आयु वर्ग बच्चा करें?',
  ],
  fixToChildAction: ['Switch to Child', 'बच्चा करें'],

  narrativeTip: [
    'Tip: tap the microphone on your keyboard to dictate (Hindi or English).',
    'सुझाव: बोलकर लिखने के लिए कीबोर्ड पर माइक का निशान दबाएँ (हिन्दी या अंग्रेज़ी)।',
  ],
} as const satisfies Record<string, readonly [english: string, hindi?: string, french?: string]>;

/**
 * Derived from the rows, so adding, renaming or removing one changes this type at once, and code
 * that uses a key without a row no longer compiles. That works because `satisfies` checks the
 * table without widening its keys to plain strings.
 */
export type UiMessageKey = keyof typeof texts;

/** Every key of the form's own texts with its text; placeholders are still in braces. */
export type UiMessageTemplates = Record<UiMessageKey, string>;

/** Locale code to the texts that it replaces. */
export type UiTranslations = Record<string, Partial<UiMessageTemplates>>;

/**
 * Turns the table, which is kept by message, into one object for a single language. The index
 * follows the order within a row: 0 is English, 1 Hindi, 2 French. Swapping two texts in a row
 * would therefore put them under the wrong language, and the types would not notice, since all
 * three are strings. The result is partial because rows may be shorter: `cancelRecording` has one
 * text and so appears in column 0 alone, while `selectYear` has two and is absent from column 2.
 */
const column = (index: number): Partial<UiMessageTemplates> =>
  Object.fromEntries(
    Object.entries(texts).flatMap(([key, row]: [string, readonly string[]]) => {
      // Reading past the end of a short row gives undefined and doesn't throw. The row is typed as
      // a plain list of strings above, because the rows' own tuple types have different lengths
      // and would not allow a free index.
      const text = row[index];
      // An empty list makes `flatMap` drop the row, so the key is absent altogether and doesn't
      // exist with the value undefined. The difference matters when objects are merged: spreading
      // a key that holds undefined over the English texts would wipe out the English one, while an
      // absent key leaves it in place. The inner pair of brackets is needed too, as `flatMap`
      // removes one level and `Object.fromEntries` expects pairs of key and text.
      return text === undefined ? [] : [[key, text]];
    }),
  );

/**
 * The one column that is sure to be complete: the row type demands an English text and leaves the
 * other two optional, which is what makes this cast hold. It can therefore serve as the base for
 * the keys that a translation lacks. `Readonly` is a promise of the type alone; the object isn't
 * frozen at run time. The columns are computed once, when the module loads.
 */
export const ENGLISH_UI_MESSAGE_TEMPLATES = column(0) as Readonly<UiMessageTemplates>;

/**
 * Neither object is complete, so the fallback to English has to be decided for each key and not
 * for each locale: in French `selectDate` has a text of its own, but `selectYear` and the rows of
 * the problem list don't. There is no entry for English, which is the base and not a replacement.
 * A further language needs a fourth place in the row type, its texts at the end of the rows, and
 * an entry here that reads column 3.
 */
export const WHO_VA_BUILT_IN_UI_TRANSLATIONS: UiTranslations = { hi: column(1), fr: column(2) };
