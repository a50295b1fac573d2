import { inject, Injectable } from '@angular/core';
import { Dialogs } from '../services/dialogs.ts';
import { isTooLarge } from './picture-size.ts';

const mostBytes = 5_000_000;

/** The file to send, the key of what is wrong with it, or nothing when the user gave up. */
export type PickedPicture = { file: File } | { refusal: string } | undefined;

/** Makes a file that someone chose fit to be a logo, a signature or the picture of a store. */
@Injectable({ providedIn: 'root' })
export class PicturePicker {
  private readonly dialogs = inject(Dialogs);

  async prepare(chosen: File): Promise<PickedPicture> {
    const picture = await createImageBitmap(chosen).catch(() => null);
    if (!picture || !/\.(png|jpe?g)$/i.test(chosen.name)) return { refusal: 'PROFILE_INVALID_FILE_TYPE' };
    const file = isTooLarge(picture) ? await this.cut(chosen) : chosen;
    if (file && file.size > mostBytes) return { refusal: 'IMAGE_SIZE_MUST_BE_BELOW_5_MB' };
    return file && { file };
  }

  private async cut(chosen: File): Promise<File | undefined> {
    const cropper = import('./image-cropper.ts').then((file) => file.ImageCropperComponent);
    const part = await this.dialogs.open<Blob>(cropper, { image: chosen }, { width: '720px' }).result;
    return part && new File([part], chosen.name, { type: part.type });
  }
}
