/** UI texts of one area: key to its English and its Hindi text, side by side so that a reader sees both. */
export type Texts = Readonly<Record<string, readonly [english: string, hindi: string]>>;
