import type { Readable } from 'node:stream';
import { type Answer, type Host, HostError } from './host.ts';
import type { FromHost, HostErrorCode, ToHost } from './protocol/protocol.ts';
import { SAFE_ANSWERS } from './protocol/questions.ts';

/** The main side's end of the protocol, whatever carries the lines. */
interface Wire extends Pick<Host, 'call' | 'tell' | 'on' | 'answer'> {
  /** What was said before goes first. */
  open(write: (line: string) => void): void;
  hear(line: string): void;
  /** Nothing is said or heard any more, and whoever waits is told. */
  close(): void;
}

type Settled =
  { readonly value: unknown } | { readonly error: HostErrorCode | 'lost'; readonly text?: string };

export function createWire(): Wire {
  const calls = new Map<number, (how: Settled) => void>();
  const listeners = new Map<string, Set<(args: never) => void>>();
  const deciders = new Map<string, (args: never) => unknown>();
  const early: string[] = [];
  let write = (line: string): void => {
    early.push(line);
  };
  const unheard: string[] = [];
  let isAnswering = false;
  let isClosed = false;
  let lastCall = 0;

  const say = (message: ToHost) => write(JSON.stringify(message));

  function decide(question: keyof typeof SAFE_ANSWERS, args: object): unknown {
    try {
      return deciders.get(question)?.(args as never) ?? SAFE_ANSWERS[question];
    } catch (error) {
      console.error(`The question ${question} could not be answered.`, error);
      return SAFE_ANSWERS[question];
    }
  }

  /** Whoever waits for an answer reads it before what the host said after it. */
  function hearOn() {
    while (!isAnswering) {
      const line = unheard.shift();
      if (line === undefined) return;
      take(JSON.parse(line));
    }
  }

  function take(message: FromHost) {
    if ('re' in message) {
      calls.get(message.re)?.(message);
      calls.delete(message.re);
      isAnswering = true;
      setImmediate(() => {
        isAnswering = false;
        hearOn();
      });
    } else if ('ask' in message) {
      say({ answer: message.ask, value: decide(message.question, message.args) });
    } else {
      for (const tell of listeners.get(message.event) ?? []) tell(message.args as never);
    }
  }

  return Object.freeze({
    call: <Op extends Parameters<Host['call']>[0]>(op: Op, args: object) =>
      new Promise<Answer<Op>>((resolve, reject) => {
        if (isClosed) throw new HostError('lost');
        lastCall += 1;
        calls.set(lastCall, how => {
          if ('error' in how) reject(Object.assign(new HostError(how.error), { cause: how.text }));
          // The host is shipped with this program: its answers have the protocol's types.
          else resolve(how.value as Answer<Op>);
        });
        say({ id: lastCall, op, args });
      }),
    tell: (op: Parameters<Host['tell']>[0], args: object) => say({ op, args }),
    on(name: string, hear: (args: never) => void) {
      const all = listeners.get(name) ?? new Set();
      listeners.set(name, all.add(hear));
      return () => {
        all.delete(hear);
      };
    },
    answer(question: string, answer: (args: never) => unknown) {
      deciders.set(question, answer);
    },
    open(next: (line: string) => void) {
      write = next;
      for (const line of early.splice(0)) write(line);
    },
    hear(line: string) {
      unheard.push(line);
      hearOn();
    },
    close() {
      isClosed = true;
      write = () => {};
      for (const settle of calls.values()) settle({ error: 'lost' });
      calls.clear();
    },
  });
}

const LINE_END = 10;

/** Cut at line feeds alone: other characters count as line ends to some readers. */
export function eachLine(stream: Readable, hear: (line: string) => void): void {
  const parts: Buffer[] = [];
  stream.on('data', (chunk: Buffer) => {
    let from = 0;
    for (let end = chunk.indexOf(LINE_END); end >= 0; end = chunk.indexOf(LINE_END, from)) {
      parts.push(chunk.subarray(from, end));
      from = end + 1;
      hear(Buffer.concat(parts.splice(0)).toString('utf8'));
    }
    if (from < chunk.length) parts.push(chunk.subarray(from));
  });
}
