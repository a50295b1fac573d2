import type { FastifyInstance } from 'fastify';
import { paths } from '../protocol/wire.ts';
import { disownDevice, listDevices, nameDevice } from './devices.ts';
import { signedIn, type Services } from './doors.ts';

const text = { type: 'string', minLength: 1, maxLength: 250 };
const naming = { type: 'object', required: ['uuid', 'name'], properties: { uuid: text, name: text } };
const disowning = { type: 'object', required: ['uuid', 'reason'], properties: { uuid: text, reason: text } };

export function deviceRoutes(app: FastifyInstance, services: Services): void {
  app.get(`/${paths.devices}`, signedIn(services, listDevices));

  app.post(`/${paths.nameDevice}`, {
    schema: { body: naming },
    ...signedIn(services, async (transaction, session, request) => {
      const { uuid, name } = request.body as { uuid: string; name: string };
      await nameDevice(transaction, session, uuid, name);
      return listDevices(transaction, session);
    }),
  });

  app.post(`/${paths.disownDevice}`, {
    schema: { body: disowning },
    ...signedIn(services, async (transaction, session, request) => {
      const { uuid, reason } = request.body as { uuid: string; reason: string };
      await disownDevice(transaction, session, uuid, reason);
      return listDevices(transaction, session);
    }),
  });
}
