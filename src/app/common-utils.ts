import * as base from '../base/index.ts';
import { cameraFunctions, nativeShell, type Callback } from '../bridges/index.ts';
import { createErrorFieldMessageString } from '../contract/index.ts';
import { menuDatajson, refreshCustomMenuImages, slidePopups } from '../home/index.ts';
import { tellFailure } from '../net/index.ts';
import { addCachingKeyToLocalStorage } from '../offline/index.ts';

interface Destroyable {
  destroy(): void;
}

type DeviceServices = typeof import('./device-services.ts');

/** Returns a function that calls a service of the device. The code of the service loads with the first call. */
const onDevice =
  <Name extends keyof DeviceServices>(name: Name) =>
  async (...values: Parameters<DeviceServices[Name]>): Promise<void> => {
    try {
      const service = (await import('./device-services.ts'))[name] as (...args: unknown[]) => void | Promise<void>;
      await service(...values);
    } catch (error) {
      tellFailure(error);
    }
  };

/** The toolbox for page scripts and the component bundle. Its functions are defined in other modules. */
export const VeltoCommonUtils = {
  writeLog: base.writeLog,
  writeTraceLog: base.writeTraceLog,
  debugLog: base.debugLog,
  debugTraceLog: base.debugTraceLog,
  checkNull: base.checkNull,
  trimNull: base.trimNull,
  parseMapToXML: base.parseMapToXML,
  getValueByTagName: base.getValueByTagName,
  setAttribValue: base.setAttribValue,
  xmlStringToMap: base.xmlStringToMap,
  jsonStringToMap: base.jsonStringToMap,
  parseDataModelJsonToOptionMap: base.parseDataModelJsonToOptionMap,
  getTotalAttributeMaps: base.getTotalAttributeMaps,
  getValidDateString: base.getValidDateString,
  getTimeSince: base.getTimeSince,
  getQueryParam: base.getQueryParam,
  getJsonParam: base.getJsonParam,
  buildQueryString: base.buildQueryString,
  getRandomNumber: base.getRandomNumber,
  getDeviceType: base.getDeviceType,
  getCommonParams: base.getCommonParams,
  getDefaultDisplayName: base.getDefaultDisplayName,
  createErrorFieldMessageString,
  menuDatajson,
  refreshCustomMenuImages,
  openAttachments: (...record: [objName: string, refSeries: string, refId: string, mode?: string]) =>
    void import('../plugins/host/index.ts').then((plugins) => plugins.openAttachments(...record), tellFailure),
  saveAnnotationDataJsonObjectString: (text: string) =>
    void import('../social/annotations/index.ts').then(
      (annotations) => annotations.saveAnnotationDataJsonObjectString(text),
      tellFailure,
    ),
  addCachingKeyToLocalStorage,
  scanBarcode: onDevice('scanBarcode'),
  shareWithWatch: onDevice('shareWithWatch'),
  getCallLog: onDevice('getCallLog'),
  uploadCallLog: onDevice('uploadCallLog'),
  getGeoFenceRecord: onDevice('getGeoFenceRecord'),
  storeGpsTrackingRecords: onDevice('storeGpsTrackingRecords'),

  /** Ends a viewer of the page before its screen is left. The user also leaves if that fails. */
  destroyJsObject(object: Destroyable | null): void {
    try {
      object?.destroy();
    } catch (error) {
      base.debugLog(`destroyJsObject: ${base.messageOf(error)}`);
    }
  },
  slidePopups,
  getSlidePopup: (key: string) => slidePopups.get(key) ?? null,
  getDataMap: () => (window as { dataMap?: object }).dataMap ?? null,
  setElementText(id: string, text: string): void {
    const element = document.getElementById(id);
    if (element) element.innerText = text;
  },
};

function replaceMenuImage(image: HTMLImageElement, styleName: string): void {
  image.onerror = null;
  image.removeAttribute('src');
  image.className = styleName;
}

/** Functions by which page scripts return values to the field or screen that opened them. */
export const pageScriptCallbacks = {
  captureImg: (success: Callback, failure: Callback) => cameraFunctions.getPhotoFromCamera(success, failure),
  uploadImg: (success: Callback, failure: Callback) => cameraFunctions.getPhotoFromLibrary(success, failure),
  viewCapturedImg: (url: string) => void nativeShell.exec('ImageViewer', 'showImage', [url]).catch(base.writeLog),
  setDefltMenuImg: replaceMenuImage,
  setLatlong: (value: string) => base.pageScriptNews.emit('latlong', value),
  setHtmlData: (html: string) => base.pageScriptNews.emit('html', html),
  setToggleValue: (value: string, title: string) => base.pageScriptNews.emit('toggle', { value, title }),
};
