import { connect, type Socket } from 'node:net';
import { LOOPBACK_ADDRESS } from '../../../shared/contracts/local-constants.ts';
import { once } from '../../../shared/queues.ts';
import { headerLines, type RawHeaders } from '../../../shared/raw-headers.ts';
import { type ResponseHead, ResponseReader } from './response-reader.ts';

export interface ProgramRequest {
  readonly method: string;
  readonly target: string;
  readonly headers: RawHeaders;
  /** `sized`: its length stands among the headers. */
  readonly body: 'none' | 'sized' | 'chunked';
}

export interface ProgramAnswer {
  /** Memory for the next bytes, where whoever takes them has some left over. */
  memory?(): Buffer | undefined;
  /** The request's head is on its way, and its body may follow. */
  sending(connection: ProgramConnection): void;
  /** The program takes more of the request's body. */
  drained(): void;
  head(head: ResponseHead): void;
  data(bytes: Buffer): void;
  end(): void;
  /** The answer did not come, or not whole; nothing follows. */
  failed(): void;
}

interface ConnectionOwner {
  freed(connection: ProgramConnection): void;
  gone(connection: ProgramConnection): void;
}

const READ = 64 * 1024;
const LONG_READ = 256 * 1024;

/**
 * One kept connection to a program, for one request at a time. It speaks HTTP itself: the runtime's
 * client makes so many objects for every request that they cost more than all the rest of the way.
 */
export class ProgramConnection {
  readonly #socket: Socket;
  readonly #reader = new ResponseReader();
  readonly #owner: ConnectionOwner;
  readonly #gone: () => void;
  #answer: ProgramAnswer | null = null;
  #chunked = false;
  #sent = true;

  constructor(port: number, idleMs: number, owner: ConnectionOwner) {
    this.#owner = owner;
    this.#gone = once(() => owner.gone(this));
    this.#socket = connect({
      port,
      host: LOOPBACK_ADDRESS,
      noDelay: true,
      onread: {
        // A long body in long pieces takes fewer turns and fewer writes on its further way.
        buffer: () =>
          this.#answer?.memory?.() ??
          Buffer.allocUnsafeSlow(this.#reader.left < LONG_READ ? READ : LONG_READ),
        callback: (size, { buffer, byteOffset }) => {
          this.#read(Buffer.from(buffer, byteOffset, size));
          return true;
        },
      },
    })
      .setTimeout(idleMs, () => {
        if (this.#answer === null) this.cut();
      })
      .on('drain', () => this.#answer?.drained())
      .on('end', () => {
        this.#reader.close();
        this.cut();
      })
      .on('close', () => this.cut())
      // The close that follows says enough.
      .on('error', () => {});
  }

  send({ method, target, headers, body }: ProgramRequest, answer: ProgramAnswer): void {
    this.#answer = answer;
    this.#chunked = body === 'chunked';
    this.#sent = body === 'none';
    this.#reader.expect(
      {
        head: head => answer.head(head),
        data: bytes => answer.data(bytes),
        end: reusable => this.#end(reusable),
      },
      method,
    );
    this.#socket.write(`${method} ${target} HTTP/1.1\r\n${headerLines(headers)}\r\n`, 'latin1');
    answer.sending(this);
  }

  /** A piece of the request's body; false asks to wait until `drained`. */
  write(bytes: Buffer): boolean {
    if (this.#answer === null) return true;
    if (!this.#chunked) return this.#socket.write(bytes);
    this.#socket.cork();
    this.#socket.write(`${bytes.length.toString(16)}\r\n`, 'latin1');
    this.#socket.write(bytes);
    const takesMore = this.#socket.write('\r\n', 'latin1');
    this.#socket.uncork();
    return takesMore;
  }

  finish(): void {
    if (this.#answer === null) return;
    if (this.#chunked) this.#socket.write('0\r\n\r\n', 'latin1');
    this.#sent = true;
  }

  pause(): void {
    this.#socket.pause();
  }

  resume(): void {
    this.#socket.resume();
  }

  /** Nobody wants this answer any more. */
  abandon(answer: ProgramAnswer): void {
    if (this.#answer !== answer) return;
    this.#answer = null;
    this.cut();
  }

  cut(): void {
    const answer = this.#answer;
    this.#answer = null;
    this.#reader.forget();
    this.#socket.destroy();
    this.#gone();
    answer?.failed();
  }

  #read(bytes: Buffer): void {
    try {
      this.#reader.read(bytes);
    } catch {
      this.cut();
    }
  }

  #end(reusable: boolean): void {
    const answer = this.#answer;
    this.#answer = null;
    answer?.end();
    // A program may answer before it has read the whole request: the rest would be in the way.
    if (!reusable || !this.#sent) {
      this.cut();
      return;
    }
    // The last piece may have been one too many for a slow page.
    this.#socket.resume();
    this.#owner.freed(this);
  }
}
