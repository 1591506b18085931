export type StreamNews = 'sounding' | 'waiting' | 'stopped' | 'ended';

/** Answers what ends it. Its address is asked for once: a second request would end the first. */
export type PlayStream = (url: string, hear: (news: StreamNews) => void) => () => void;

export const playStream: PlayStream = (url, hear) => {
  const audio = new Audio(url);
  audio.onplaying = () => hear('sounding');
  audio.onwaiting = () => hear('waiting');
  // By a key of the keyboard; at its end a stream pauses by itself.
  audio.onpause = () => audio.ended || hear('stopped');
  audio.onended = () => hear('ended');
  // The engine says the same of a stream without a sound and of one that it cannot play.
  audio.onerror = () => hear('ended');
  // Why it does not play is told above.
  audio.play().catch(() => {});
  return () => {
    audio.removeAttribute('src');
    audio.load();
  };
};
