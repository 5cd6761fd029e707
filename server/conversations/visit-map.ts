/*
 * Supplies the map of a day's visits: one action sends the stylesheet for a marker's details, the
 * other the markers themselves. The element names written for each visit are those that the
 * stylesheet selects, so the two must change together.
 */
import { xmlElement } from '../../src/base/index.ts';
import { visitMapServlet, writeCoordinates, type VisitMapData } from '../../src/contract/index.ts';
import { headOf, recordsOf } from '../company/index.ts';
import { positionOf } from '../company/places.ts';
import type { Conversation } from '../suite.ts';

/** XSL that draws the details of a visit's marker. */
const sheet = `<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
  <xsl:template match="/Root"><div class="iw-content">
    <b><xsl:value-of select="cust_name"/></b>
    <div><xsl:value-of select="from"/> – <xsl:value-of select="until"/>, <xsl:value-of select="city"/></div>
    <xsl:if test="remarks != ''"><div><xsl:value-of select="remarks"/></div></xsl:if>
    <xsl:for-each select="visit_location"><div><xsl:value-of select="label"/><xsl:value-of select="value"/></div></xsl:for-each>
  </div></xsl:template></xsl:stylesheet>`;

export const conversations: Conversation[] = [
  { path: visitMapServlet, action: 'GET_XSL', answer: () => sheet },
  {
    path: visitMapServlet,
    action: 'GET_DATA',
    answer({ suite: { company }, session: { user }, get }) {
      // One user may ask for somebody else's visits; for the others `USER_ARG` is ignored and they
      // get their own.
      const person = user.code === 'OMAR' && get('USER_ARG') ? get('USER_ARG') : user.code;
      // The day is compared as the beginning of the start time. Sorting by that text gives the
      // order of the visits, which also numbers the marker colours from `pinColor1`.
      const visits = recordsOf(company, 'planned_visit')
        .map(headOf)
        .filter(({ sales_pers, start_at = '' }) => sales_pers === person && start_at.startsWith(get('date')))
        .toSorted((one, other) => one.start_at!.localeCompare(other.start_at!));
      if (!visits.length) return 'false';
      const data: VisitMapData = {
        VISIT_INFO: visits.map(({ cust_code = '', cust_name, city, start_at = '', end_at = '', remarks }, index) => {
          // Characters 11 to 15 are hours and minutes: "2024-03-05 09:30:00" gives "09:30". A
          // missing time gives an empty text.
          const details = { cust_name, city, from: start_at.slice(11, 16), until: end_at.slice(11, 16), remarks };
          // Missing values become empty elements, and the stylesheet then leaves out the line for
          // remarks.
          const markerInfoXml = Object.entries(details).map(([name, value]) => xmlElement(name, {}, value ?? ''));
          return {
            geo_position: writeCoordinates(positionOf(cust_code)),
            disp_locality: 'yes',
            marker_color: `pinColor${index + 1}`,
            details: { 0: { markerInfoXml: markerInfoXml.join('') } },
          };
        }),
        LAST_GEO_POS_INFO: [{ last_geo_pos: writeCoordinates(positionOf('C1001')) }],
      };
      return JSON.stringify(data);
    },
  },
];
