export { Prescription } from './prescription.ts';
export { HealthRecord } from './record.ts';
