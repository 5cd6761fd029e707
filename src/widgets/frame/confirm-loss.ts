import { VeltoAlertBox } from '../../kit/index.ts';
import { hasUnsavedScreen } from './stage.ts';

// The suite's own spelling
const question = 'Message : Are you sure? You will loose the changes you have made in this entry.';

/**
 * Asks whether to give up what was entered, by default in any open screen. True without a question where nothing was.
 */
export const confirmLoss = async (isUnsaved = hasUnsavedScreen()): Promise<boolean> =>
  !isUnsaved || VeltoAlertBox.getInstance().showConfirm(question, 'Warning');
