import type { StandInServices } from './index.ts';

/** Files that the user has picked, by the address that the picker gave. They live as long as the page. */
const picked = new Map<string, File>();
export const pickedFile = (address: string): File | undefined => picked.get(address);

/**
 * Opens the browser's file chooser and returns addresses for the chosen files. The list is empty if the user leaves it.
 */
function choose(attributes: { accept?: string; capture?: string; multiple?: boolean }): Promise<string[]> {
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', ...attributes });
  return new Promise((resolve) => {
    input.addEventListener('cancel', () => resolve([]));
    input.addEventListener('change', () =>
      resolve(
        [...(input.files ?? [])].map((file) => {
          // The name is encoded, because a comma separates the addresses of several files.
          const address = `picked:${picked.size + 1}/${encodeURIComponent(file.name)}`;
          picked.set(address, file);
          return address;
        }),
      ),
    );
    input.click();
  });
}

const camera = 1;

export const pickerServices: StandInServices = {
  Camera: {
    async takePicture(...options: unknown[]) {
      const [address] = await choose({ accept: 'image/*', capture: options[2] === camera ? 'environment' : '' });
      if (!address) throw new Error('No Image Selected');
      return address;
    },
  },
  ChooseFiles: {
    select: async (type: string) =>
      (await choose({ multiple: true, accept: type === 'image' ? 'image/*' : '' })).join(','),
  },
  StoragePermission: { openStoragePermission: () => 'granted' },
};
