import openEntry from './open-entry.mjs';

// Steps for look.mjs and flows: opens a dashboard from the menu, on every device.
export default function openDashboard(page, title, group = 'Dashboards') {
  return openEntry(page, group, title);
}
