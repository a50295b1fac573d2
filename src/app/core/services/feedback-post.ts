import { InjectionToken } from '@angular/core';

export interface FeedbackPost {
  /** The signed-in user, if there is one. */
  user(): { email: string; orgId: number } | null;
  post(path: string, body: object): Promise<{ status?: number }>;
}

/** Takes suggestions and problems to the server; whoever speaks with the server provides it. */
export const FEEDBACK_POST = new InjectionToken<FeedbackPost>('feedback post');
