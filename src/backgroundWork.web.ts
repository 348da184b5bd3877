// A browser starts nothing by itself.
export {};
