import { OverlayContainer } from '@angular/cdk/overlay';
import { provideZonelessChangeDetection } from '@angular/core';
import { createApplication } from '@angular/platform-browser';
import type { BundleWindow, MountRecord, PluginConfig } from '../contract/index.ts';
import { AppOverlays } from './core/overlays.ts';
import { ConfigMap, PluginEvents } from './core/plugin-config.ts';
import { PluginHost } from './core/plugin-host.ts';
import theme from './core/theme.css?inline';
import { plugins } from './plugins.ts';

document.head.append(Object.assign(document.createElement('style'), { textContent: theme }));

const application = await createApplication({
  providers: [provideZonelessChangeDetection(), { provide: OverlayContainer, useClass: AppOverlays }],
});
const host = new PluginHost(application, plugins);
const faces = { pluginEvtEmitter: PluginEvents, pluginConfig: ConfigMap, pluginMI: application };

function configOf(data: MountRecord | PluginConfig): PluginConfig {
  if (data instanceof ConfigMap) return data;
  const config = new ConfigMap(Object.entries(data));
  config.cacheComp = Boolean(config.get('cacheComp'));
  return config;
}

/** Dashboards go by the names of their metadata, so that several can be open. */
const nameOf = (kind: string, name: string) => `${kind} ${name}`;

Object.assign(window, {
  componentPluginHost: {
    ...faces,
    loadPlugin: async (name, data, _handle, emitter) => ({
      instance: await host.open(name, name, configOf(data), emitter),
    }),
    destroyPlugin: (name) => host.destroy(name),
    detachPlugin: (name) => host.detach(name),
  },
  componentDashboardHost: {
    ...faces,
    async loadDashboard(kind, config, _handle, emitter) {
      await host.open(kind, nameOf(kind, String(config.get('metadataname'))), config, emitter);
    },
    destroyDashboard: (kind, name) => host.destroy(nameOf(kind, name)),
    detachDashboard: (kind, name) => host.detach(nameOf(kind, name)),
    onTabChange: new PluginEvents(),
  },
} satisfies BundleWindow);
