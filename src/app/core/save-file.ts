function addressOf(content: BlobPart, type?: string): string {
  const address = URL.createObjectURL(new Blob([content], { type }));
  setTimeout(() => URL.revokeObjectURL(address), 60_000);
  return address;
}

const bytesOf = (base64: string) => Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));

/** Offers the content as a file to save. */
export function saveFile(content: BlobPart, name: string): void {
  const link = document.createElement('a');
  link.href = addressOf(content);
  link.download = name;
  link.click();
}

export const downloadPDF = (base64: string, name = 'invoice'): void => saveFile(bytesOf(base64), `${name}.pdf`);

/** Opens the PDF in a window of its own; answers whether the browser let it. */
export const previewPDF = (base64: string): boolean => !!window.open(addressOf(bytesOf(base64), 'application/pdf'));
