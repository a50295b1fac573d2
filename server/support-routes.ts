import type { FastifyInstance } from 'fastify';
import { paths, status } from '../protocol/wire.ts';
import { callerOf } from './attempts.ts';
import { accountBehind, forBooks, type Services } from './doors.ts';
import { recordLists } from './record-routes.ts';

const text = { type: 'string' };
const feedback = {
  type: 'object',
  required: ['comment'],
  properties: {
    comment: text,
    email: text,
    deviceVersion: text,
    organizationId: { type: ['number', 'string', 'null'] },
    ratings: { type: ['number', 'string', 'null'] },
    data: text,
  },
};

/** What users and their devices tell the people who run the server. */
export function supportRoutes(app: FastifyInstance, services: Services): void {
  const { attempts, sendMail, settings } = services;
  const tell = (subject: string, content: unknown) =>
    sendMail({ to: settings.supportAddress, subject, text: JSON.stringify(content, null, 2) });

  const fromAnybody = { [paths.feedback]: 'Feedback', [paths.reportUnsent]: 'Refused records of a phone' };
  for (const [path, subject] of Object.entries(fromAnybody)) {
    app.post(`/${path}`, { schema: { body: feedback } }, async (request) => {
      await attempts.count(`feedback ${callerOf(request)}`, 10);
      await tell(subject, request.body);
      return { status: status.done };
    });
  }

  app.post(
    `/${paths.reportRefused}`,
    { schema: { body: recordLists }, ...forBooks(services, 2_000_000) },
    async (request) => {
      const { email, organisation } = await accountBehind(services, request);
      await attempts.count(`refused ${organisation}`, 100);
      await tell(`Refused records of organisation ${organisation} (${email})`, request.body);
      return { status: status.done };
    },
  );
}
