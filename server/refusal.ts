import { status } from '../protocol/wire.ts';

/** A request that is answered with its status and a reason; nothing of it is stored. */
export class Refusal extends Error {
  readonly status: number;
  readonly mark: string | undefined;

  constructor(status: number, message: string, mark?: string | null) {
    super(message);
    this.status = status;
    this.mark = mark ?? undefined;
  }
}

/** The request itself is wrong: a field is missing, or is not what it should be. */
export const wrongRequest = (message: string) => new Refusal(400, message);

/** Whoever keeps the server reads of it in the log. */
export function diskFull(): Refusal {
  console.error(new Date().toISOString(), 'The disk is almost full: nothing more is stored.');
  return new Refusal(507, 'The disk of the server is almost full.');
}

export const tooLarge = () => new Refusal(status.tooLarge, 'This is too large.');
