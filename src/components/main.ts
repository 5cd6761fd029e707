import { createApplication } from '@angular/platform-browser';
import { VeltoGlobal } from '../base/index.ts';
import type { BundleWindow, MountRecord, PluginConfig } from '../contract/index.ts';
import { plugins, tileKinds } from './contributions.ts';
import { applicationProviders } from './core/application.ts';
import { ConfigMap, PluginEvents } from './core/plugin-config.ts';
import { PluginHost } from './core/plugin-host.ts';
import theme from './core/theme.css?inline';
import { TILE_KINDS } from './dashboards/engine/tile-kind.ts';

document.head.append(Object.assign(document.createElement('style'), { textContent: theme }));

const application = await createApplication({
  providers: [...applicationProviders, { provide: TILE_KINDS, useValue: tileKinds }],
});
const host = new PluginHost(application, plugins);
VeltoGlobal.getInstance().events.on('sessionChanged', () => host.clear());
/** Members of both hosts: classes for events and settings, and a handle that the page's loader gives back. */
const faces = { pluginEvtEmitter: PluginEvents, pluginConfig: ConfigMap, pluginMI: application };

function configOf(data: MountRecord | PluginConfig): PluginConfig {
  if (data instanceof ConfigMap) return data;
  const config = new ConfigMap(Object.entries(data));
  config.cacheComp = Boolean(config.get('cacheComp'));
  return config;
}

/** A dashboard's id is its kind and its metadata's name, so that several can be open. */
const nameOf = (kind: string, name: string) => `${kind} ${name}`;

// The page opens and closes components by these two hosts: dashboards by the second one, all others by the first.
Object.assign(window, {
  componentPluginHost: {
    ...faces,
    loadPlugin: async (name, data, _handle, emitter) => ({
      instance: await host.open(name, name, configOf(data), emitter),
    }),
    destroyPlugin: (name, targetId) => host.destroy(name, targetId),
    detachPlugin: (name, targetId) => host.detach(name, targetId),
  },
  componentDashboardHost: {
    ...faces,
    loadDashboard: (kind, config, _handle, emitter) =>
      host.open(kind, nameOf(kind, String(config.get('metadataname'))), config, emitter),
    destroyDashboard: (kind, name, targetId) => host.destroy(nameOf(kind, name), targetId),
    detachDashboard: (kind, name, targetId) => host.detach(nameOf(kind, name), targetId),
    onTabChange: new PluginEvents(),
  },
} satisfies BundleWindow);
