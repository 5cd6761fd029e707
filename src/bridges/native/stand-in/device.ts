import type { StandInServices } from './index.ts';

/**
 * Switches for trials on the development server, in the page's address: `?network=none|2g|4g|wifi`, `bandwidth=POOR`,
 * `position=LATITUDE,LONGITUDE` or `position=off|denied|unavailable|timeout`,
 * `paired=[{"deviceName":"Van 3","status":"connected","deviceType":"Tab"}]` for devices beside this one,
 * `barcode=TEXT`, `calls=[{"number":"+91 98…","cachedName":"Asha","date":1750000000000,"duration":65}]`,
 * `speech=TEXT` for what the user says, `fingerprint=true|ShowPassword|UsePin|cancel` for a device that reads fingers,
 * `platform=Android|iOS` for a phone or tablet with its own system.
 */
const trial = (name: string) => (import.meta.env.DEV ? new URLSearchParams(location.search).get(name) : null);

/** Kind of network: "wifi", "4g", "none". On a phone, the shell's network service sets `navigator.connection.type`. */
export function networkType(): string {
  const { connection } = navigator as { connection?: { type?: string } };
  return trial('network') ?? (navigator.onLine ? (connection?.type ?? 'wifi') : 'none');
}

const failures: Record<string, number> = { denied: 1, unavailable: 2, timeout: 3 };

function browserPosition(): Promise<string> {
  const writePosition = (latitude: number, longitude: number, accuracy: number) =>
    `<GEO><LATITUDE>${latitude}</LATITUDE><LONGITUDE>${longitude}</LONGITUDE>` +
    `<CURRENT_ADDRESS></CURRENT_ADDRESS><ACCURACY>${accuracy}</ACCURACY></GEO>`;
  const trialPosition = trial('position');
  if (trialPosition && trialPosition in failures) return Promise.resolve(String(failures[trialPosition]));
  if (trialPosition?.includes(',')) {
    const [latitude = 0, longitude = 0] = trialPosition.split(',').map(Number);
    return Promise.resolve(writePosition(latitude, longitude, 5));
  }
  return new Promise((resolve) => {
    if (!navigator.geolocation || trialPosition === 'off') return resolve('2');
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => resolve(writePosition(coords.latitude, coords.longitude, coords.accuracy)),
      ({ code }) => resolve(String(code)),
      { timeout: 10_000, maximumAge: 60_000 },
    );
  });
}

let unstoredId = '';

/** One id for each browser, as a phone has one for each installation. */
function deviceId(): string {
  const key = 'browserDeviceId';
  const earlierId = localStorage.getItem(key) ?? unstoredId;
  if (earlierId) return earlierId;
  const bytes = crypto.getRandomValues(new Uint8Array(8));
  const id = `browser-${[...bytes].map((byte) => byte.toString(16).padStart(2, '0')).join('')}`;
  try {
    localStorage.setItem(key, id);
  } catch {
    // If web storage is full, the next page gets another id.
  }
  return (unstoredId = id);
}

// Secrets live as long as the page: a browser has no store that is safe enough for them. Only the development server
// keeps those of its sample users, as a phone does.
const secretsKey = 'developmentSecrets';
const keepsSecrets = import.meta.env.MODE === 'development';
let loadedSecrets: Map<string, string> | undefined;
const secrets = () =>
  (loadedSecrets ??= new Map(
    keepsSecrets ? (JSON.parse(localStorage.getItem(secretsKey) ?? '[]') as [string, string][]) : [],
  ));

/** Answers of a browser in place of the services that only a phone has, by service and action. */
export const deviceServices: StandInServices = {
  Device: {
    getDeviceInfo: () => ({
      platform: trial('platform') ?? 'browser',
      version: trial('platform') ? '15' : 'none',
      uuid: deviceId(),
      model: 'browser',
    }),
  },
  AppNetworkBandwidth: {
    checkBandwidth: () => trial('bandwidth') ?? (networkType() === 'none' ? 'POOR' : 'Good'),
    setNetworkOptionVal: () => '',
  },
  AdvertiseDetails: {
    getAdvertisingDetails: () => JSON.stringify({ pairedDevices: JSON.parse(trial('paired') ?? '[]') as unknown }),
    updateToggleValue: () => '',
  },
  CsZBar: { scan: () => trial('barcode') ?? Promise.reject(new Error('no camera')) },
  SpeechRecognition: {
    isRecognitionAvailable: () => trial('speech') !== null,
    hasPermission: () => trial('speech') !== null || Promise.reject(new Error('no microphone')),
    requestPermission: () => '',
    /** Answers after the time that a short sentence takes. */
    startListening: () => new Promise((resolve) => setTimeout(resolve, 1500, [trial('speech') ?? ''])),
    stopListening: () => '',
  },
  CallLog: { getCallLog: () => JSON.parse(trial('calls') ?? '[]') as unknown },
  AppVersion: { getAppName: () => 'Velto', getVersionNumber: () => '1.0.0' },
  GpsTracking: {
    getGPSStatus: () => String(trial('position') !== 'off'),
    getCurrentLatLong: browserPosition,
    showGPSSettings: () => 'true',
    setGPSEnforcedVal: () => '',
  },
  ManageAttachementsLog: {
    /** Returns the log that a device's own viewer keeps from the opening of a document on. */
    getLog: (openedAt: string) =>
      JSON.stringify({
        START_TIME: Number(openedAt),
        END_TIME: Date.now(),
        ACTIVITIES: [`start:${openedAt}`, `stop:${Date.now()}`],
      }),
  },
  SecureStore: {
    read: (name: string) => secrets().get(name) ?? null,
    write: (name: string, value: string | null) => {
      if (value === null) secrets().delete(name);
      else secrets().set(name, value);
      if (keepsSecrets) localStorage.setItem(secretsKey, JSON.stringify([...secrets()]));
    },
  },
  TouchID: {
    availability: () => String(trial('fingerprint') !== null),
    authenticate: () => trial('fingerprint'),
  },
  Diagnostic: {
    requestRuntimePermissions: (permissions: string[]) =>
      Object.fromEntries(permissions.map((permission) => [permission, 'NOT_REQUESTED'])),
  },
  CacheClear: { task: () => 'Cache is cleared.' },
  ExitApp: { openView: () => '' },
  NativeSession: { sessionEnded: () => undefined },
  PushToken: { getAppId: () => '' },
  LoginRedirect: { appResumeRedirect: () => '' },
  showhideStatusBarplugin: { setStatusbarHidden: () => '' },
};
