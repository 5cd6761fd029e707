import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { PictureComponent } from '../../core/picture.ts';
import { getSVGImage, previewOfType } from '../../dashboards/engine/pictures.ts';

/** The picture of a file. If it cannot be loaded, the picture of the file's type, then the one for broken pictures. */
@Component({
  selector: 'qv-video-preview',
  imports: [PictureComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host,
    qv-picture {
      display: block;
      width: 100%;
      height: 100%;
    }
  `,
  template: `
    <qv-picture [src]="src()">
      <qv-picture [src]="typePicture()"><qv-picture [src]="brokenPicture" /></qv-picture>
    </qv-picture>
  `,
})
export class VideoPreviewComponent {
  readonly src = input('');
  readonly fileType = input('');
  protected readonly typePicture = computed(() => previewOfType(this.fileType()));
  protected readonly brokenPicture = getSVGImage('broken-image.svg');
}
