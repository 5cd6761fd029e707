import 'leaflet/dist/leaflet.css';

export { divIcon, latLngBounds, map, marker, polyline, tileLayer } from 'leaflet';
