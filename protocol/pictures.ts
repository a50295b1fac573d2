/** Beside each picture of an online-store product lies a small copy: that of "cup.png" goes by "cup_thumb.png". */
export const smallCopyName = (name: string): string => name.replace(/(?=\.[^.]*$)|$/, '_thumb');

/**
 * The server says where a picture lies by the address that others reach it at. That may not lead there from its own
 * machine, or only with a connection: a device fetches it from where it asks everything else.
 */
export const reachedAt = (server: string, address: string): string =>
  address.replace(/^.*?(?=images\/file\/)/, () => server);
