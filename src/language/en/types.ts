/** UI texts of one area: key to English text. */
export type Texts = Readonly<Record<string, string>>;

/** The same texts in another language, none left out. */
export type Translated<English extends Texts> = { readonly [Key in keyof English]: string };
