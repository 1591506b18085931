/** As texts are compared: without case, and without the marks that people leave out. */
function plain(text: string): string {
  return text.normalize('NFKD').replace(/\p{M}/gu, '').toLowerCase();
}

/** Whether a text has all the words, in any order and also as parts of longer ones. */
export function finds(words: string): (text: string) => boolean {
  const wanted = plain(words)
    .split(/\s+/)
    .filter(word => word !== '');
  return text => {
    const found = plain(text);
    return wanted.length > 0 && wanted.every(word => found.includes(word));
  };
}
