/**
 * The QR codes of a shipping notice. `GET rest/WMSService/getQRData?asnNo=` answers them.
 * `GET rest/WMSService/regenrateQrData/NOTICE/LINE/REFERENCE` makes new ones for a line, or for all lines ("ALL"). The
 * app repeats a request with the same reference if the answer was lost: the server then makes no further codes.
 */
export interface ShippingCodes {
  result: string;
  error?: string;
  asnNo?: string;
  codes?: ShippingCode[];
}
export interface ShippingCode {
  line: string;
  descr: string;
  qty: string;
  /** Text of the code. */
  data: string;
}
export const shippingCodesPath = 'rest/WMSService/getQRData';
export const newShippingCodesPath = 'rest/WMSService/regenrateQrData';
