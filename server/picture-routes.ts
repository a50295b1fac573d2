/*
 * Registers the routes by which an organisation's pictures are uploaded, deleted, listed and
 * shown. One table drives the upload and delete routes, while the addresses for reading are
 * written out one by one. A picture is kept in two halves: a row that names it, and its bytes in
 * one of two stores chosen by the settings. Bytes are stored before the row that names them and
 * removed only after their row is gone, so a failure in between leaves no row without its bytes.
 */
import multipart from '@fastify/multipart';
import type { FastifyError, FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import type { Readable } from 'node:stream';
import { smallCopyName } from '../protocol/pictures.ts';
import { status } from '../protocol/wire.ts';
import { forBooks, headerOf, inTurn, sessionBehind, signedIn, strangersLimit, type Services } from './doors.ts';
import {
  addPicture,
  formatOf,
  largestPicture,
  pictureById,
  PictureFiles,
  PictureRows,
  picturesAt,
  removePictures,
  type Picture,
  type Place,
} from './pictures.ts';
import { isKey, takeTimes } from './records.ts';
import { Refusal, wrongRequest } from './refusal.ts';
import { checkSpace } from './free-space.ts';
import { shownPicture, storeNamed } from './store/shopfront.ts';
import { storesPath } from './store/switch.ts';

/** Where pictures are sent and deleted. A product has one picture, its online-store copy several, told apart by name. */
const uses = [
  { use: 'logo', upload: 'images/upload/1', method: 'GET', remove: 'images/delete/1' },
  { use: 'signature', upload: 'images/upload/2', method: 'GET', remove: 'images/delete/2' },
  { use: 'storeLogo', upload: 'images/upload/ecommereceLogo', method: 'DELETE', remove: 'images/delete/ecommLogo' },
  { use: 'product', upload: 'images/AddProductImage', method: 'DELETE', remove: 'images/delete/ProductImage' },
  {
    use: 'storeProduct',
    upload: 'images/upload/ecommProduct',
    method: 'DELETE',
    remove: 'images/delete/ecommProductImage',
  },
] as const;
type Use = (typeof uses)[number]['use'];

/** The place that a request names; only the organisation comes from the token. */
function placeOf(request: FastifyRequest, organisation: number, use: Use): Place {
  // Only these two uses have an owner. The others get an empty one, the same value with which the
  // listing routes look for logos and signatures.
  const ofProduct = use === 'product' || use === 'storeProduct';
  const owner = ofProduct ? headerOf(request, 'uniqueKey') : '';
  // An upload comes by here before its bytes are read, so a refusal leaves nothing to clean up.
  if (ofProduct && !isKey(owner)) throw wrongRequest('The product is missing.');
  return { organisation, use, owner };
}

async function sentPicture(request: FastifyRequest): Promise<{ bytes: Buffer; name: string; type: string }> {
  // The parser's own refusal would bear the status of an expired token.
  if (!request.isMultipart()) throw wrongRequest('The picture is missing.');
  try {
    const file = await request.file();
    if (!file) throw wrongRequest('The picture is missing.');
    const bytes = await file.toBuffer();
    // The end of a long name is kept, not its beginning, so that the extension survives. formatOf
    // throws when the bytes do not bear out the type that the sender claims.
    return { bytes, name: file.filename.slice(-200), type: formatOf(bytes, file.mimetype) };
  } catch (error) {
    // Refusals from above and errors that bring a status of their own, such as 413 for a file
    // beyond the limit, pass unchanged. Whatever else breaks off the reading is answered as a
    // wrong request.
    if (error instanceof Refusal || (error as FastifyError).statusCode) throw error;
    throw wrongRequest('The picture did not arrive whole.');
  }
}

/** It is the same file, which the browser scales. */
const smallCopy = (picture: Picture): Picture => ({ ...picture, name: smallCopyName(picture.name) });
/**
 * Takes `_thumb` away only right before the last extension or at the very end: `front_thumb.png`
 * becomes `front.png`, while `a_thumb_b.png` stays as it is.
 */
const fullName = (name: string): string => name.replace(/_thumb(?=\.[^.]*$|$)/, '');

const sendPicture = (reply: FastifyReply, { type }: Picture, content: Readable, seconds: number) =>
  reply
    .headers({
      'Content-Type': type,
      'X-Content-Type-Options': 'nosniff',
      'Cache-Control': `max-age=${seconds}`,
    })
    .send(content);

export async function pictureRoutes(app: FastifyInstance, services: Services): Promise<void> {
  const { database, settings } = services;
  // With a shared database the bytes go there too, where each server that uses it can read them.
  const files = settings.database ? new PictureRows(database) : new PictureFiles(settings.dataFolder);
  await app.register(multipart, { limits: { fileSize: largestPicture, files: 1, fields: 5, fieldSize: 10_000 } });

  // Only the id finds the picture again. The name is encoded because it may hold spaces, slashes
  // or letters of any script.
  const addressOf = ({ id, name }: Picture): string =>
    `${settings.publicAddress}/images/file/${id}/${encodeURIComponent(name)}`;

  for (const { use, upload, method, remove } of uses) {
    app.post(`/${upload}`, forBooks(services, largestPicture + strangersLimit), async (request) => {
      const session = await sessionBehind(database, request);
      await checkSpace(services, database, session, request);
      const place = placeOf(request, session.organisation, use);
      const { bytes, name, type } = await sentPicture(request);
      const picture = { id: await files.add(bytes), name, type };
      // Until the transaction succeeds, the new picture itself is what has to go. If B replaces A,
      // this is [B] at first and [A] afterwards, so the `finally` below removes the right bytes in
      // both cases.
      let leftOver = [picture.id];
      try {
        leftOver = await inTurn(services, request, async (transaction, sender) => {
          // For an online-store product only a picture of the same name gives way, and the others
          // stay. Elsewhere the name is undefined, which clears the whole place for the new
          // picture.
          const old = await removePictures(transaction, place, use === 'storeProduct' ? picture.name : undefined);
          await addPicture(transaction, place, picture, bytes.length);
          // Other devices hear by its mark that there is something new.
          await takeTimes(transaction, sender, 1);
          return old;
        });
      } finally {
        // Stands outside the transaction: bytes that were removed within it could not be brought
        // back if it failed.
        await files.remove(leftOver);
      }
      return { status: status.done };
    });

    app.route({
      method,
      url: `/${remove}`,
      handler: async (request) => {
        // Undefined deletes whatever is at the place. An empty name is not the same: it matches
        // only a picture whose name is empty, so it cannot clear a product of all its pictures.
        const name = use === 'storeProduct' ? fullName(headerOf(request, 'imageName')) : undefined;
        await files.remove(
          await inTurn(services, request, async (transaction, sender) => {
            await takeTimes(transaction, sender, 1);
            return removePictures(transaction, placeOf(request, sender.organisation, use), name);
          }),
        );
        return { status: status.done };
      },
    });
  }

  // Looks at the first picture alone. An empty list gives false and an empty address.
  const described = (exist: string, path: string, [picture]: Picture[]) => ({
    [exist]: Boolean(picture),
    [path]: picture ? addressOf(picture) : '',
  });

  // Whatever stands for `:which`, logo and signature are both answered.
  app.get(
    '/images/getImagePath/:which',
    signedIn(services, async (transaction, { organisation }) => ({
      ...described('logoExist', 'logoPath', await picturesAt(transaction, { organisation, use: 'logo', owner: '' })),
      ...described(
        'signExist',
        'signPath',
        await picturesAt(transaction, { organisation, use: 'signature', owner: '' }),
      ),
    })),
  );

  /** The online store shows its logo to everybody, so this one asks for no token. */
  app.get('/images/getEcommLogo', async (request) => {
    // Text that is no number gives NaN, which becomes 0, so the query gets a number in any case.
    const organisation = Number(headerOf(request, 'orgId')) || 0;
    const pictures = await picturesAt(database, { organisation, use: 'storeLogo', owner: '' });
    return { status: status.done, ...described('logoExist', 'logoPath', pictures) };
  });

  app.get(
    '/images/web/getProductImage',
    signedIn(services, async (transaction, { organisation }, request) => {
      const pictures = await picturesAt(transaction, placeOf(request, organisation, 'product'));
      return { filePath: pictures.map(addressOf) };
    }),
  );

  /** Every picture of an online-store product with its small copy, or only the one that is named. */
  app.get(
    '/images/store/getProductImages',
    signedIn(services, async (transaction, { organisation }, request) => {
      // An empty name selects all pictures. Each gives two addresses with the same id, which
      // differ only in the name.
      const name = headerOf(request, 'imageName');
      const pictures = await picturesAt(transaction, placeOf(request, organisation, 'storeProduct'));
      const asked = pictures.filter((picture) => !name || picture.name === name);
      return { filePath: asked.flatMap((picture) => [addressOf(picture), addressOf(smallCopy(picture))]) };
    }),
  );

  // Asks for no token: the random id is what opens it. The name in the address is not compared
  // with the stored one.
  app.get('/images/file/:id/:name', async (request, reply) => {
    const { id } = request.params as { id: string };
    const picture = await pictureById(database, id);
    if (!picture) return reply.callNotFound();
    // Begun first: browsers would keep a failure as long as the picture.
    const content = await files.read(picture.id);
    // These are 365 days in seconds. That is possible because each upload gets a new id, so
    // another picture never appears under an old address.
    return sendPicture(reply, picture, content, 31_536_000);
  });

  /** What an open store shows, as long as it does. */
  app.get(`${storesPath}/:storeName/:picture`, async (request, reply) => {
    const { storeName, picture: name } = request.params as Record<'storeName' | 'picture', string>;
    const store = await storeNamed(database, storeName);
    const picture = store && (await shownPicture(database, store, name));
    // One hour only, since this address holds names instead of an id, and another picture may
    // later stand behind it.
    return picture ? sendPicture(reply, picture, await files.read(picture.id), 3600) : reply.callNotFound();
  });
}
