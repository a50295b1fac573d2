/**
 * How the window speaks with a program on this machine: over one socket, in frames of JSON text. Every request gets
 * exactly one answer; news come unasked.
 */

/** What a question carries; some carry nothing, and a file takes its time to be read. */
export type Sent<Payload> = unknown extends Payload ? [] : [payload: Payload | Promise<Payload>];

/** What can be asked, by name: each a function from what is sent to what is answered. */
export type Asked<Requests, Name extends keyof Requests> = Requests[Name] extends (payload: infer Payload) => unknown
  ? Payload
  : never;
export type Answered<Requests, Name extends keyof Requests> = Requests[Name] extends (...sent: never[]) => infer Answer
  ? Awaited<Answer>
  : never;

export interface RequestFrame {
  id: number;
  channel: string;
  payload?: unknown;
  /** Whose books the window shows that asks; none when nobody is signed in there. */
  orgId?: number | null;
}
export type ReplyFrame =
  { id: number; answer?: unknown } | { id: number; error: string } | { channel: string; payload: unknown };

/** Text that is JSON already, and travels as it is. */
export class JsonText {
  readonly text: string;
  constructor(text: string) {
    this.text = text;
  }
}

const textOf = (value: unknown): string => (value instanceof JsonText ? value.text : (JSON.stringify(value) ?? 'null'));

export const newsFrame = (channel: string, payload: unknown): string =>
  `{"channel":${JSON.stringify(channel)},"payload":${textOf(payload)}}`;

/**
 * The frame that answers a request, whatever becomes of it. `services` are functions by the names of the channels;
 * `admit` throws when they are not for whoever asks.
 */
export async function replyTo<Caller>(
  text: string,
  services: object,
  caller: Caller,
  admit: (request: RequestFrame) => void | Promise<void> = () => undefined,
): Promise<string> {
  const request = JSON.parse(text) as RequestFrame;
  const { id, channel, payload } = request;
  try {
    await admit(request);
    if (!Object.hasOwn(services, channel)) throw new Error(`Nobody here knows "${channel}".`);
    const service = (services as Record<string, (payload: unknown, caller: Caller) => unknown>)[channel];
    return `{"id":${id},"answer":${textOf(await service(payload, caller))}}`;
  } catch (error) {
    console.error(`${channel}:`, error);
    return JSON.stringify({ id, error: error instanceof Error ? error.message : String(error) });
  }
}

/**
 * The shell hands lines over to the other programs. Each reports this for every line, as soon as it has it. The shell
 * replies the same when it has let go of the line.
 */
export const taken = 'taken';
