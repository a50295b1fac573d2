import type { FastifyInstance } from 'fastify';
import { getEcomSettingData } from '../../books/core/settings/online-store.ts';
import { storeNameOf, storeNameProblem } from '../../books/core/settings/store-name.ts';
import { paths, status, type StoreSwitch } from '../../protocol/wire.ts';
import type { Transaction } from '../database/database.ts';
import { signedIn, type Services } from '../doors.ts';
import { singleton, store, takeTimes } from '../records.ts';
import { Refusal, wrongRequest } from '../refusal.ts';
import { storing } from '../free-space.ts';
import { keepTheRest, mergeStoreSettings } from '../singletons.ts';

/** Below it, the page of each store by its name. */
export const storesPath = '/store';

/** Under this name the server itself changes records, beside the devices. */
export const itself = 'online store';

const body = {
  type: 'object',
  required: ['storeName', 'enableDisableOnlineStoreApp'],
  properties: { storeName: { type: 'string' }, enableDisableOnlineStoreApp: { enum: [0, 1] } },
};

/** Two stores whose names differ in capitals only would be taken for each other. */
async function takeName(transaction: Transaction, organisation: number, storeName: string): Promise<void> {
  const name = storeName.toLowerCase();
  await transaction.run(
    'INSERT INTO store_name (name, organisation) VALUES (?, ?) ON CONFLICT DO NOTHING',
    name,
    organisation,
  );
  const own = await transaction.one<{ name: string }>(
    'SELECT name FROM store_name WHERE organisation = ?',
    organisation,
  );
  if (!own) throw new Refusal(status.storeNameTaken, 'Another store has this name.');
  if (own.name !== name) throw wrongRequest('The name of this store is fixed.');
}

/** Where the owner names the online store, and opens and closes it. */
export function storeSwitchRoutes(app: FastifyInstance, services: Services): void {
  const answer = { storeAddress: `${services.settings.publicAddress}${storesPath}/` };

  app.get(
    `/${paths.onlineStore}`,
    signedIn(services, async () => answer),
  );

  app.post(`/${paths.onlineStore}`, {
    schema: { body },
    ...storing(services, async (transaction, { organisation }, request) => {
      const { storeName: typed, enableDisableOnlineStoreApp } = request.body as StoreSwitch;
      if (storeNameProblem(typed)) throw wrongRequest('A store cannot have this name.');
      const sender = { organisation, device: itself };
      const time = await takeTimes(transaction, sender, 2);
      const storeName = storeNameOf(typed);
      await takeName(transaction, organisation, storeName);

      if (!(await singleton(transaction, organisation, 'ecommSetting'))) {
        const { siteSettings, ...numbering } = getEcomSettingData();
        const begun = { orgId: organisation, pushFlag: 1, siteSettings: JSON.stringify(siteSettings), ...numbering };
        await store(transaction, sender, 'ecommSetting', 'ecommSetting', begun, time, mergeStoreSettings);
      }
      const switched = { id: organisation, storeName, enableDisableOnlineStoreApp, lockStoreName: 1 };
      // With its time, no switch is taken for an earlier one that was sent once more.
      const now = { ...switched, device_modified_on: time + 1 };
      const record = await store(transaction, sender, 'organization', 'organization', now, time + 1, keepTheRest);
      return { ...answer, lockStoreName: 1, record };
    }),
  });
}
