import { noteChange, objectNews } from '../../objects/index.ts';
import { offlineNews } from '../../offline/index.ts';

/** Notes what this device changes: copied lists show at once only while they have all of it. Called once. */
export function followChanges(): void {
  const note = ({ objName }: { objName: string }) => void noteChange(objName);
  objectNews.on('saved', note);
  for (const news of ['changed', 'gone'] as const) offlineNews.on(news, note);
}
