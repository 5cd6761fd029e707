import { VeltoAlertBox } from '../../kit/index.ts';
import { hasUnsavedScreen } from './stage.ts';

// "loose" is the suite's own spelling.
const question = 'Message : Are you sure? You will loose the changes you have made in this entry.';

/**
 * Asks the user whether to lose unsaved entries, by default those of all open screens. True without a question when
 * there are none.
 */
export const confirmLoss = async (isUnsaved = hasUnsavedScreen()): Promise<boolean> =>
  !isUnsaved || VeltoAlertBox.getInstance().showConfirm(question, 'Warning');
