const SMALL_WORDS: readonly string[] = ['OF', 'AND', 'THE', 'FOR', 'IN', 'AT'];

function readableWord(word: string, index: number): string {
  if (index > 0 && SMALL_WORDS.includes(word)) return word.toLocaleLowerCase();
  // Short words are mostly abbreviations, and so are those with digits.
  if (word.length <= 3 || /\d/.test(word)) return word;
  const [first = '', ...rest] = word;
  return first + rest.join('').toLocaleLowerCase();
}

/** A project's name as people read it: servers often keep it in capitals. */
export function displayProjectName(name: string | null | undefined): string {
  if (!name) return '';
  const allCapitals = name === name.toLocaleUpperCase() && name !== name.toLocaleLowerCase();
  return allCapitals ? name.split(' ').map(readableWord).join(' ') : name;
}
