/**
 * How many times as long the processor works on the text as on taking it apart letter by letter:
 * both meet the same computer, however slow and busy it is. Work that looks back from every letter
 * takes hundreds of times as long on a text of some ten thousand.
 */
export function effort(text: string, work: (text: string) => unknown): number {
  return leastTime(() => work(text)) / leastTime(() => [...text].map(letter => letter.length));
}

function leastTime(work: () => unknown): number {
  const times = Array.from({ length: 3 }, () => {
    const began = process.cpuUsage();
    work();
    const { user, system } = process.cpuUsage(began);
    return user + system;
  });
  return Math.min(...times);
}
