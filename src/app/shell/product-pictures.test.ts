import { expect, test } from 'vitest';
import type { ProductPicture } from '../../../protocol/shell.ts';
import { ProductPictures } from './product-pictures.ts';

const picture = (productName: string, status: ProductPicture['status'], fileName = 'a.PNG', orgId = '7') => ({
  productName,
  status,
  fileName,
  orgId,
  path: 'data:image/png;base64,AA==',
});

/** What the shell and the server are told, with the server's answers by the last part of its address. */
function desk(answers: Record<string, object>) {
  const told: string[] = [];
  const server = {
    request: async (
      method: string,
      path: string,
      { headers, file }: { headers: Record<string, string>; file?: File },
    ) => {
      const name = path.split('/').pop()!;
      told.push([method, name, headers['uniqueKey'], ...(file ? [file.type] : [])].join(' '));
      return answers[name] ?? { status: 0 };
    },
  };
  const products = ['picked', 'known', 'new here'].map((key) => ({ uniqueKeyProduct: key, imagePath: 'x' }));
  const books = { orgId: 7, rows: () => [...products, { uniqueKeyProduct: 'plain', imagePath: '' }] };
  const tell = async (channel: string, payload: unknown) => {
    const { key, fileName } = payload as Record<string, string>;
    told.push(`${channel} ${key ?? fileName}`);
  };
  const pictures = new ProductPictures(server as never, books as never, tell, () => told.push('not taken'));
  return { pictures, told, books };
}

test('what was picked here goes to the server, and what is missing comes from there', async () => {
  const { pictures, told } = desk({
    AddProductImage: { status: 200 },
    ProductImage: { status: 200 },
    getProductImage: { status: 200, filePath: ['http://server/1'] },
  });
  await pictures.level([
    picture('picked', 'new'),
    picture('known', 'completed'),
    picture('removed', 'toDelete'),
    picture('of others', 'new', 'a.png', '8'),
    picture('no picture', 'new', 'a.gif'),
  ]);
  expect(told).toEqual([
    'POST AddProductImage picked image/png',
    'modify-product-images-data picked',
    'DELETE ProductImage removed',
    'delete-image removed',
    'GET getProductImage new here',
    'download-image new here',
  ]);
});

test('pictures of one organisation do not go to the next that signs in', async () => {
  const { pictures, told, books } = desk({
    get AddProductImage() {
      books.orgId = 8;
      return { status: 200 };
    },
  });
  await pictures.level([picture('picked', 'new'), picture('known', 'new')]);
  expect(told).toEqual(['POST AddProductImage picked image/png', 'modify-product-images-data picked']);
});

test('a picture that the server will never take is sent once, and the person hears of it', async () => {
  const { pictures, told } = desk({ AddProductImage: { status: 400 } });
  for (let times = 0; times < 2; times++)
    await pictures.level([picture('picked', 'new'), picture('known', 'completed')]);
  expect(told.filter((line) => !line.startsWith('GET'))).toEqual([
    'POST AddProductImage picked image/png',
    'not taken',
  ]);
});

test('a server that cannot be reached costs no picture; one that has none does', async () => {
  const offline = desk({});
  await offline.pictures.level([picture('picked', 'new'), picture('known', 'toDelete')]);
  expect(offline.told.filter((line) => !/^[A-Z]/.test(line))).toEqual([]);

  const empty = desk({ getProductImage: { status: 200, filePath: [] } });
  await empty.pictures.follow([{ uniqueKeyProduct: 'known', imagePath: 'x', syncFlag: 3 }]);
  expect(empty.told).toContain('delete-image known');
});
