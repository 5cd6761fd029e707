// node scripts/course-clips.mjs: makes the clips of the sample course, in server/company/files. Only this script needs
// ffmpeg; the clips are part of the project.
import { execFileSync } from 'node:child_process';
import { root } from './setup.mjs';

/** A scene shows its words for eight seconds, and the seconds of the whole clip, so that one sees where it goes on. */
const clips = {
  'store-visit-1': ['Greet the owner first', 'Look at the shelf', 'Count what is left'],
  'store-visit-2': ['Name one offer', 'Write the order at the shelf', 'Say when you come back'],
};
const seconds = 8;
const font = 'fontfile=/usr/share/fonts/truetype/dejavu/DejaVuSans-Bold.ttf:fontcolor=white';

for (const [name, scenes] of Object.entries(clips)) {
  const filters = scenes.flatMap((words, index) => {
    const span = `enable='between(t,${index * seconds},${(index + 1) * seconds - 0.04})'`;
    return [`drawtext=${font}:fontsize=34:x=(w-text_w)/2:y=150:text='${words}':${span}`];
  });
  const counter = `drawtext=${font}:fontsize=22:x=24:y=h-48:text='%{pts\\:hms\\:0}'`;
  const length = scenes.length * seconds;
  const input = ['-f', 'lavfi', '-i', `color=c=0x1b4f3a:s=640x360:r=10:d=${length}`];
  const film = [
    '-vf',
    [...filters, counter].join(),
    '-c:v',
    'libx264',
    '-profile:v',
    'baseline',
    '-pix_fmt',
    'yuv420p',
  ];
  const small = ['-crf', '34', '-preset', 'veryslow', '-g', '40', '-movflags', '+faststart'];
  const path = `${root}/server/company/files/${name}.mp4`;
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...input, ...film, ...small, path], { stdio: 'inherit' });
}
