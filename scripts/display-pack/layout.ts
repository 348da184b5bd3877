// Where each answer stands in the coding workspace. The codes are the project server's, misspellings included.

interface CategoryLayout {
  code: string;
  label: string;
  navLabel?: string;
  icon: string;
  mode?: string;
  /** Code, heading, and the field ids joined by blanks. */
  subcategories: [string, string, string][];
}

const pages = (prefix: string, count: number) => Array.from({ length: count }, (_, at) => prefix + (at + 1)).join(' ');

export const LAYOUT: CategoryLayout[] = [
  {
    code: 'vademographicdetails',
    label: 'Demographic / Risk Factors',
    icon: 'fa-user',
    subcategories: [
      [
        'general',
        'General',
        'Site isNeonatal isChild isAdult ageInDays ageInDays2 ageInYears ageInMonths age_group age_neonate_days age_neonate_hours ageInYears2 Id10019 survey_state survey_district Id10058',
      ],
      [
        'risk_factors',
        'Risk factors',
        'Id10411 Id10413 Id10413_d Id10413_a Id10413_b Id10414 Id10414_d Id10414_a Id10414_b Id10487',
      ],
    ],
  },
  {
    code: 'vaneonatalperioddetails',
    label: 'Neonatal Period',
    icon: 'fa-baby',
    subcategories: [
      ['general', 'General', 'Id10354 Id10367'],
      [
        'delivery',
        'Delivery',
        'Id10387 Id10388 Id10389 Id10369 Id10382 Id10383 Id10384 Id10385 Id10403 Id10404 Id10405',
      ],
      [
        'stillbirth',
        'Signs of life at birth',
        'Id10104 Id10105 Id10106 Id10107 Id10377 Id10376 Id10109 Id10110 Id10111 Id10112 Id10113 Id10114 Id10115 Id10116',
      ],
      ['birth_weight', 'Birth weight', 'Id10366_check Id10366 Id10363 Id10365'],
      ['symptoms', 'Symptoms', 'Id10406 Id10284 Id10286 Id10287 Id10288 Id10289'],
      ['physical_abnormalities', 'Malformations', 'Id10370 Id10371 Id10372 Id10373'],
      [
        'baby_mother',
        "The mother's health",
        'Id10391 Id10393 Id10395 Id10396 Id10397 Id10398 Id10399 Id10400 Id10401 Id10402',
      ],
    ],
  },
  {
    code: 'vainjuriesdetails',
    label: 'Injuries',
    icon: 'fa-first-aid',
    subcategories: [
      [
        'default',
        'default',
        'Id10077 Id10077_a Id10079 Id10082 Id10083 Id10084 Id10085 Id10086 Id10087 Id10088 Id10089 Id10091 Id10092 Id10093 Id10096 Id10094 Id10095 Id10097 Id10098 Id10099 Id10100',
      ],
    ],
  },
  {
    code: 'vahealthhistorydetails',
    label: 'Disease / Co-morbidity',
    navLabel: 'Disease/Co-morbidity',
    icon: 'fa-history',
    mode: 'health_history_summary',
    subcategories: [
      ['neonate', 'Before the illness', 'Id10351 Id10408'],
      [
        'medical_history',
        'Medical history',
        'Id10125 Id10126 Id10127 Id10128 Id10129 Id10482 Id10483 Id10484 Id10130 Id10131 Id10132 Id10133 Id10134 Id10135 Id10136 Id10137 Id10138 Id10139 Id10140 Id10141 Id10142 Id10143 Id10144',
      ],
    ],
  },
  {
    code: 'vageneralsymptoms',
    label: 'General Symptoms',
    icon: 'fa-thermometer',
    subcategories: [
      ['duration_of_illness', 'Length of the illness', 'Id10123 Id10121 Id10122 Id10120'],
      ['fever', 'Fever', 'Id10147 Id10148_a Id10148_c Id10148 Id10149 Id10150 Id10151'],
      ['skin_rash', 'Skin rash', 'Id10233 Id10234 Id10235 Id10236'],
      ['yellow_discoloration', 'Jaundice', 'Id10265 Id10266_b Id10266 Id10267'],
      ['nutrition', 'Nutrition', 'Id10268 Id10269 Id10252 Id10485'],
      ['puffiness', 'Swollen face', 'Id10247 Id10248_b Id10248'],
      ['swelling', 'Swelling', 'Id10249 Id10250_b Id10250 Id10251'],
    ],
  },
  {
    code: 'varespiratorycardiacsymptoms',
    label: 'Respiratory / Cardiac',
    icon: 'fa-lungs',
    subcategories: [
      ['cough', 'Cough', 'Id10153 Id10154_b Id10154 Id10155 Id10156 Id10157 Id10158'],
      ['breathlessness', 'Breathlessness', 'Id10159 Id10161_0 Id10162 Id10163 Id10161 Id10165 Id10170 Id10171'],
      ['fast_breathing', 'Fast breathing', 'Id10166 Id10167_a Id10167_c Id10167'],
      ['breathing_pattern', 'Breathing pattern', 'Id10172 Id10173_nc Id10173_a'],
      ['chest_pain', 'Chest pain', 'Id10174 Id10175 Id10176 Id10179 Id10179_1'],
    ],
  },
  {
    code: 'vaabdominalsymptoms',
    label: 'Abdominal',
    icon: 'fa-capsules',
    subcategories: [
      ['diarrhoea', 'Diarrhoea', 'Id10181 Id10182_b Id10182 Id10183 Id10184_a Id10184_b Id10184_c Id10185'],
      ['bleeding', 'Bleeding', 'Id10186'],
      ['vomit', 'Vomiting', 'Id10188 Id10190_a Id10190_b Id10189 Id10189_1 Id10191 Id10192'],
      ['abdominal_pain', 'Abdominal pain', 'Id10194 Id10195 Id10196 Id10198 Id10197 Id10199'],
      ['protuding_abdomen', 'Swollen abdomen', 'Id10200 Id10202 Id10201 Id10203'],
      ['mass_abdomen', 'Mass in the abdomen', 'Id10204 Id10206 Id10205'],
      ['urine_issues', 'Urine', 'Id10223 Id10226 Id10224'],
    ],
  },
  {
    code: 'vaneurologicalsymptoms',
    label: 'Neurological',
    icon: 'fa-brain',
    subcategories: [
      ['headache', 'Headache', 'Id10207'],
      ['smell_taste', 'Smell and taste', 'Id10486'],
      ['mental_confusion', 'Mental confusion', 'Id10212 Id10213_a Id10213'],
      ['unconcious', 'Unconsciousness', 'Id10214 Id10216_b Id10216 Id10217'],
      ['paralyses', 'Paralysis', 'Id10258 Id10259 Id10260'],
      ['stiff_painful_neck', 'Stiff or painful neck', 'Id10208 Id10209_b Id10209'],
      ['convulsions', 'Convulsions', 'Id10220 Id10222 Id10275 Id10276'],
      ['swallowing', 'Swallowing', 'Id10261 Id10262_b Id10262 Id10262_c'],
    ],
  },
  {
    code: 'vaskinmucosalsymptoms',
    label: 'Skin / Mucosal / Others',
    icon: 'fa-allergies',
    subcategories: [
      ['ulcers', 'Ulcers', 'Id10230 Id10231 Id10232_b Id10232 Id10227 Id10229'],
      ['skin_rash', 'Skin rash', 'Id10233 Id10234 Id10235 Id10236'],
      ['lumps', 'Lumps', 'Id10254 Id10255 Id10256 Id10257'],
      ['others', 'Other signs', 'Id10237 Id10238 Id10239 Id10240 Id10242 Id10243 Id10244 Id10245 Id10246'],
    ],
  },
  {
    code: 'vaneonatalfeedingsymptoms',
    label: 'Neonatal Specific',
    icon: 'fa-baby-carriage',
    subcategories: [
      ['feeding', 'Feeding', 'Id10271 Id10272 Id10273 Id10274_c Id10274'],
      ['physical_abnormalality', 'Physical signs', 'Id10277 Id10278 Id10279'],
      ['unresponsive', 'Unresponsive', 'Id10281 Id10282 Id10283'],
    ],
  },
  {
    code: 'vamaternalsymptoms',
    label: 'Maternal',
    icon: 'fa-female',
    subcategories: [
      ['general', 'General', 'Id10296 Id10299 Id10300 Id10301 Id10294 Id10340'],
      [
        'pld_tr',
        'Pregnancy and time of death',
        'Id10302 Id10303 Id10305 Id10312 Id10314 Id10306 Id10334 Id10333 Id10308 Id10310',
      ],
      [
        'antenatal',
        'During the pregnancy',
        'Id10319 Id10317 Id10309 Id10320 Id10321 Id10323 Id10324 Id10304 Id10304_a Id10322_a Id10325 Id10329_b Id10327',
      ],
      ['delivery', 'Delivery', 'Id10337 Id10332 Id10342 Id10343 Id10344 Id10331 Id10330 Id10328 Id10322_b Id10329_a'],
    ],
  },
  {
    code: 'vahealthserviceutilisation',
    label: 'Health Service Utilization',
    icon: 'fa-hospital-alt',
    subcategories: [
      ['treatment', 'Treatment', 'Id10418 Id10419 Id10420 Id10421 Id10422 Id10423 Id10424 Id10425 Id10426'],
      ['hcw_cod', 'Cause named by a health worker', 'Id10435 Id10436'],
      ['mother_related', 'The mother', 'Id10446'],
    ],
  },
  {
    code: 'vanarrationanddocuments',
    label: 'Narration / Documents / COD',
    icon: 'fa-file-medical-alt',
    mode: 'attachments',
    subcategories: [
      ['narration', 'Narration', 'narr_language Id10476_audio imagenarr Id10476 Id10477 Id10478 Id10479'],
      [
        'medical_certs',
        'Medical certificate',
        'Id10462 Id10463 Id10464 Id10465 Id10466 Id10467 Id10468 Id10469 Id10470 Id10471 Id10472 Id10473',
      ],
      ['medical_documents', 'Medical documents', pages('md_im', 30)],
      ['death_documents', 'Death documents', pages('ds_im', 5)],
      ['iv_final', "Interviewer's comment", 'comment'],
    ],
  },
  {
    code: 'vacodassessment',
    label: 'VA COD Assessment',
    navLabel: 'COD Assessment',
    icon: 'fa-stethoscope',
    mode: 'workflow_panel',
    subcategories: [],
  },
];
