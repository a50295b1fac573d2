import { Component, ElementRef, inject, signal, viewChild } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import {
  ImageCropperComponent as Cropper,
  type CropperPosition,
  type Dimensions,
  type ImageTransform,
} from 'ngx-image-cropper';
import { DialogFrame } from '../look/dialog-frame.ts';
import { Icon } from '../look/icon.ts';
import type { IconName } from '../look/icons.ts';
import { LoadingBtn } from '../look/loading-btn.ts';
import { keptSize, largest } from './picture-size.ts';

const untouched: Required<ImageTransform> = {
  rotate: 0,
  scale: 1,
  flipH: false,
  flipV: false,
  translateH: 0,
  translateV: 0,
  translateUnit: 'px',
};
type Change = (now: typeof untouched) => ImageTransform;

const tools: readonly { icon: IconName; textKey: string; change: Change; turned?: true }[] = [
  { icon: 'rotate_left', textKey: 'ROTATE_LEFT', change: ({ rotate }) => ({ rotate: rotate - 45 }) },
  { icon: 'rotate_right', textKey: 'ROTATE_RIGHT', change: ({ rotate }) => ({ rotate: rotate + 45 }) },
  { icon: 'zoom_in', textKey: 'ZOOM_IN', change: ({ scale }) => ({ scale: scale * 1.1 }) },
  { icon: 'zoom_out', textKey: 'ZOOM_OUT', change: ({ scale }) => ({ scale: scale / 1.1 }) },
  { icon: 'flip', textKey: 'FLIP_HORIZONTALLY', change: ({ flipH }) => ({ flipH: !flipH }) },
  { icon: 'flip', textKey: 'FLIP_VERTICALLY', change: ({ flipV }) => ({ flipV: !flipV }), turned: true },
  { icon: 'arrow_upward', textKey: 'MOVE_UP', change: ({ translateV }) => ({ translateV: translateV - 10 }) },
  { icon: 'arrow_downward', textKey: 'MOVE_DOWN', change: ({ translateV }) => ({ translateV: translateV + 10 }) },
  { icon: 'arrow_back', textKey: 'MOVE_LEFT', change: ({ translateH }) => ({ translateH: translateH - 10 }) },
  { icon: 'arrow_forward', textKey: 'MOVE_RIGHT', change: ({ translateH }) => ({ translateH: translateH + 10 }) },
];

/** Cuts the wanted part out of a picture that is too large; answers it as a PNG. */
@Component({
  selector: 'app-image-cropper',
  imports: [Cropper, DialogFrame, Icon, LoadingBtn, TranslocoPipe],
  templateUrl: './image-cropper.html',
  styleUrl: './image-cropper.css',
})
export class ImageCropperComponent {
  protected readonly picture = inject<{ image: File }>(MAT_DIALOG_DATA).image;
  protected readonly dialog = inject<MatDialogRef<unknown, Blob>>(MatDialogRef);
  private readonly cropper = viewChild.required(Cropper);
  private readonly element = viewChild.required<Cropper, ElementRef<HTMLElement>>(Cropper, { read: ElementRef });
  private shown: Dimensions = largest;

  protected readonly tools = tools;
  protected readonly transform = signal(untouched);
  protected readonly box = signal<CropperPosition | undefined>(undefined);
  /** Photographs take a second or two. */
  protected readonly isCutting = signal(false);

  protected begin(shown: Dimensions): void {
    // The box can be moved by keyboard, but the component tells nobody what it is.
    this.element().nativeElement.querySelector('.ngx-ic-cropper')?.setAttribute('role', 'group');
    this.shown = shown;
    this.reset();
  }

  /** The first box is as wide as it is on documents, and lies in the middle. */
  protected reset(): void {
    const { width, height } = this.shown;
    const scale = Math.min(width / largest.width, height / largest.height) * 0.9;
    const x1 = (width - largest.width * scale) / 2;
    const y1 = (height - largest.height * scale) / 2;
    this.box.set({ x1, y1, x2: width - x1, y2: height - y1 });
    this.transform.set(untouched);
  }

  protected apply(change: Change): void {
    this.transform.update((now) => ({ ...now, ...change(now) }));
  }

  protected async crop(): Promise<void> {
    this.isCutting.set(true);
    const cut = (await this.cropper().crop('blob'))?.blob;
    this.isCutting.set(false);
    if (!cut) return;
    const source = await createImageBitmap(cut);
    const { width, height } = keptSize(source);
    const canvas = new OffscreenCanvas(width, height);
    const drawing = canvas.getContext('2d')!;
    drawing.imageSmoothingQuality = 'high';
    drawing.drawImage(source, 0, 0, width, height);
    this.dialog.close(await canvas.convertToBlob());
  }
}
