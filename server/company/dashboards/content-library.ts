/*
 * Describes two independent dashboards: a content library, whose rows come from a source that is
 * named in the shared contract and not defined here, and a table of shipping notices, whose rows
 * this module supplies itself.
 */
import { contentLibrarySource } from '../../../src/contract/index.ts';
import { number, text, type DashboardArea } from '../dashboard-parts.ts';
import { notices } from '../shipping-notices.ts';

/**
 * Only the row part of each notice goes to the table, and it is the notice's own object, not a
 * copy, so callers must not change it. The "Notice" column refers to its link by the title "QR
 * codes", so a new LinkTitle has to be entered in both places.
 */
export const area: DashboardArea = {
  sources: { ShippingNoticesServlet: () => notices.map(({ row }) => row) },
  dashboards: [
    {
      result: 'success',
      name: 'documents',
      title: 'Documents',
      data_sources: [{ type: 'servlet', value: contentLibrarySource }],
      views: [
        {
          name: 'Library',
          tiles: [
            {
              id: 'library',
              kind: 'content-library',
              title: 'Content Library',
              data_source: contentLibrarySource,
              width: 'full',
            },
          ],
        },
      ],
    },
    {
      result: 'success',
      name: 'shipping_notices',
      title: 'Shipping Notices',
      data_sources: [{ type: 'servlet', value: 'ShippingNoticesServlet' }],
      views: [
        {
          name: 'Notices',
          tiles: [
            {
              id: 'notices',
              kind: 'qv-table',
              title: 'Shipping notices',
              data_source: 'ShippingNoticesServlet',
              width: 'full',
              links: [{ LinkType: 'A', LinkForm: 'LINK', LinkTitle: 'QR codes', TargetObject: 'asn-qr' }],
              table: {
                columns: [
                  text('asn_no', 'Notice', { width: '8em', link: 'QR codes' }),
                  text('supplier', 'Supplier'),
                  text('arrives', 'Arrives', { width: '7em' }),
                  number('pallets', 'Pallets'),
                ],
              },
            },
          ],
        },
      ],
    },
  ],
};
