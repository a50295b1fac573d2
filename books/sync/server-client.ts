import { encodeHeaders, type Answer, type Headers, type HttpErrorResult, type Reply } from '../../protocol/wire.ts';

export interface RequestOptions {
  headers?: Headers;
  /** Objects travel as JSON, form data as they are. */
  body?: object;
  signal?: AbortSignal;
  /** Milliseconds without a sign of the server until the request counts as unanswered. */
  timeout?: number;
}

const usualTimeout = 60_000;

/** The one client through which the interface talks to the server. It never throws. */
export class ServerClient {
  /** Ends with a slash; paths are appended as they are. */
  baseUrl: string;
  private readonly send: typeof fetch;

  constructor(baseUrl: string, send: typeof fetch = (...request) => fetch(...request)) {
    this.baseUrl = baseUrl;
    this.send = send;
  }

  /** Sees every reply of the server before the caller does, beside the headers of the request. */
  onReply: (reply: Reply, sent: Headers) => void = () => undefined;

  async request<Fields>(method: string, path: string, options: RequestOptions = {}): Promise<Answer<Fields>> {
    const answer = await this.direct<Fields>(method, this.baseUrl + path, {
      ...options,
      headers: encodeHeaders(options.headers ?? {}),
    });
    if (!answer.httpError) this.onReply(answer, options.headers ?? {});
    return answer;
  }

  /** Asks any address, this installation's own files for example, and shows the reply to nobody else. */
  async direct<Fields>(method: string, address: string, options: RequestOptions = {}): Promise<Answer<Fields>> {
    const { body, headers, signal, timeout = usualTimeout } = options;
    const asJson = body && !(body instanceof FormData);
    const silence = new AbortController();
    let clock: ReturnType<typeof setTimeout> | undefined;
    const listen = () => {
      clearTimeout(clock);
      clock = setTimeout(() => silence.abort(), timeout);
    };
    listen();
    try {
      const response = await this.send(address, {
        method,
        headers: asJson ? { 'Content-Type': 'application/json', ...headers } : headers,
        body: asJson ? JSON.stringify(body) : (body as FormData | undefined),
        signal: signal ? AbortSignal.any([signal, silence.signal]) : silence.signal,
      });
      let text = '';
      // A slow line takes its time for a long answer: the keys of all records, for example.
      for await (const part of response.body?.pipeThrough(new TextDecoderStream()) ?? []) {
        listen();
        text += part;
      }
      if (response.ok) return JSON.parse(text);
      return failure(response.status, response.statusText, text);
    } catch (error) {
      // An answer that broke off, or the sign-in page of a hotel's network, says as little as none at all.
      return failure(0, String(error));
    } finally {
      clearTimeout(clock);
    }
  }
}

const failure = (status: number, message: string, error?: unknown): HttpErrorResult => ({
  status,
  httpError: { status, message, error },
});
