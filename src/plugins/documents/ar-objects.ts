import { VeltoGlobal } from '../../base/index.ts';
import { fileTypesOf, setFileTypes } from '../core/index.ts';

/** File types of 3D models. Each operating system shows and accepts only its own types. */
export const ArObjectPlugin = {
  init(): void {
    setFileTypes('AR_OBJECT', VeltoGlobal.getInstance().deviceOS === 'iOS' ? ['USDZ', 'DAE'] : ['SFB']);
  },
  /** File types in quotes, as the suite filters by them: "'USDZ','DAE'". */
  get typeList(): string {
    return fileTypesOf('AR_OBJECT')
      .map((type) => `'${type}'`)
      .join(',');
  },
};
