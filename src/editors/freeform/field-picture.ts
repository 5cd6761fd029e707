import { h } from '../../kit/index.ts';
import { recordPictureAddress, type InputField } from '../../widgets/index.ts';
import type { RowOwner } from './inputs.ts';

/** Adds a picture of the record that a field's value names, of the object `thumbObj`. Without one, nothing shows. */
export function addFieldPicture(input: InputField, { transaction }: RowOwner, thumbObj: string): void {
  const picture = h('img', { class: 'customMenuImage customImgEditor', alt: '', hidden: true });
  let shown = '';
  const draw = () => {
    const { value } = input;
    if (value === shown) return;
    shown = value;
    picture.hidden = true;
    if (value) picture.src = recordPictureAddress(value, thumbObj);
  };
  // The picture takes no room before it has loaded.
  picture.addEventListener('load', () => (picture.hidden = false));
  input.element.classList.add('picturedField');
  input.element.append(picture);
  input.listen(input.control, 'change', draw);
  input.onDispose(transaction.events.on('fields', (ids) => ids.includes(input.fieldId) && draw()));
  draw();
}
