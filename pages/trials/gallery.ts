/*
 * Works as two pages in one, told apart by the scene parameter. Without it, showControls builds a
 * form from choices and an iframe, and each change gives the frame this same page with the chosen
 * values as its query. With it, showScene reads the values, sets up the device and the theme, and
 * then calls the function in scenes that makes the sample nodes. This order matters to the scene
 * of classes, which reads the style sheets that are loaded by then. The small helpers build the
 * nodes and keep no state.
 */
import { VeltoGlobal } from '../../src/base/index.ts';
import { h } from '../../src/kit/elements.ts';
import { setDeviceDetails } from '../../src/app/device.ts';
import { chooseTheme, switchTheme, type DeviceClass } from '../../src/styles/index.ts';
import '../../src/home/slide-menu/slide-menu.css';
import '../../src/signin/forms/sign-in.css';

/**
 * Choices for this page, which shows the style classes on sample elements. Each change loads the page once more in a
 * frame of the chosen size, because a page cannot drop the sheets of another device or theme.
 * gallery.html?scene=menu&device=iPad&theme=Red shows one scene alone.
 */
const choices = {
  scene: ['screen', 'menu', 'buttons', 'pictures', 'fields', 'signin', 'popups', 'classes'],
  device: ['Mobile', 'Tablet', 'iPhone', 'iPad', 'Other'],
  version: ['14', '6', 'in a browser'],
  theme: ['web start', 'native default', 'Orange', 'Red'],
  size: ['390 × 844', '320 × 568', '820 × 1180', '1180 × 820', '1280 × 800', '320 × 340', '1000 × 340'],
};
type Choice = keyof typeof choices;

const div = (style: string, ...children: (Node | string)[]) => h('div', { class: style }, ...children);
/**
 * The tooltip tells the class, since a picture button has no text.
 */
const button = (style: string, text = '') => h('button', { class: style, title: style }, text);
const row = (...children: (Node | string)[]) =>
  h('div', { style: 'display:flex;flex-wrap:wrap;align-items:center;gap:8px;padding:8px' }, ...children);
const named = (name: string, ...children: (Node | string)[]) =>
  h('section', { style: 'padding:4px 12px' }, h('h2', { style: 'font-size:15px;margin:8px 0' }, name), ...children);

function frame(title: string, content: Node[], footer: Node[]): Node[] {
  const bar = (style: string, parts: Node[]) =>
    h('div', { class: style, style: 'display:flex;align-items:center;justify-content:space-between' }, ...parts);
  const header = bar('header', [
    button('backButton icon-back', 'Back'),
    div('titleLabel', title),
    button('optionsIcon'),
  ]);
  return [div('outerHeader', header), div('contents', ...content), div('outerFooter', bar('footer', footer))];
}

/**
 * One feed row, whose mark and letter repeat after four: index 5 gives confirmFlag, B and the
 * number SO-2024-0015.
 */
function feedRow(index: number): HTMLElement {
  const mark = ['unConfirmedFlag', 'confirmFlag', 'cancelFlag', 'inWfFlag'][index % 4]!;
  return h(
    'div',
    { class: 'PanelLabel', style: 'display:flex;gap:12px;align-items:center;padding:10px 12px' },
    div('noImgclass', 'ABCD'[index % 4]!),
    h(
      'div',
      { style: 'flex:1;min-width:0' },
      div('pkFeedStyle', `SO-2024-00${index + 10}`),
      div('subfeedStyle', 'Asha Medicals, Pune, two deliveries'),
    ),
    h('div', { class: mark, style: 'position:static' }),
  );
}

/**
 * A field with its label after it. The placeholder is a single blank, so that :placeholder-shown
 * can tell an empty field from a filled one while nothing is seen in it. A select gets its value
 * as an option, since without a matching option it could not take one.
 */
const floating = (tag: 'input' | 'textarea' | 'select', style: string, label: string, value = '') => {
  const control = h(tag, { class: style, placeholder: ' ' });
  if (tag === 'select') control.append(h('option', {}, value));
  else control.value = value;
  return div('veltoCustomInputPanel', control, h('label', { class: 'uiLabelflickerEditor' }, label));
};
/**
 * Each switch needs an id of its own, because the label finds its checkbox by it; with a shared
 * id, a press on the label of any of the four switches would turn the first.
 */
const onOff = (style: string, checked: boolean) => {
  const id = `switch${Math.random()}`;
  const parts = [div(`${style}-inner`), div(`${style}-switch`)];
  return div(
    style,
    h('input', { type: 'checkbox', id, class: `${style}-checkbox`, checked }),
    h('label', { for: id, class: `${style}-label`, 'data-on': 'ON', 'data-off': 'OFF' }, ...parts),
  );
};

/** Every class of the sheets in the page, each on an element of its own. */
function everyClass(): HTMLElement {
  const names = new Set<string>();
  for (const sheet of document.styleSheets)
    for (const rule of sheet.cssRules)
      if (rule instanceof CSSStyleRule)
        for (const [, name] of rule.selectorText.matchAll(/\.([a-zA-Z][\w-]*)/g)) names.add(name!);
  // Sorted by name, so a class is easy to find and its place does not depend on the order of the
  // sheets.
  const cells = [...names].sort().map((name) => {
    // A box that fixed elements stay within.
    const cell = h('div', {
      style: 'position:relative;height:90px;overflow:hidden;transform:scale(1);background:#f4f6f8',
    });
    cell.append(h('div', { class: name }, 'Text'));
    return h('div', { style: 'font-size:11px;overflow-wrap:anywhere' }, cell, name);
  });
  return h(
    'div',
    { style: 'display:grid;grid-template-columns:repeat(auto-fill,minmax(110px,1fr));gap:8px;padding:8px' },
    ...cells,
  );
}

/**
 * A function and not a list, because a node can stand in one place at a time: the scene of buttons
 * shows this row twice, and each call makes new ones.
 */
const wizard = () => [
  button('cancelButtonIcon icon-cancel', 'Cancel'),
  button('prevButtonIcon icon-back', 'Back'),
  button('nextButtonIcon icon-next', 'Next'),
  button('doneButtonIcon icon-tick', 'Done'),
];

/**
 * Keys must match the names under scene in choices, since showScene looks them up by the
 * parameter. The functions delay the work until a scene is chosen and its sheets are loaded.
 */
const scenes: Record<string, () => Node[]> = {
  screen: () =>
    frame(
      'Sales orders of this week',
      Array.from({ length: 20 }, (_, index) => feedRow(index)),
      wizard(),
    ),
  menu: () => [
    div('menuSlidePopupPanelGlass'),
    h(
      'div',
      { class: 'menuSlidePopupPanelbase', style: 'height:100%' },
      div(
        'topOuterPnl',
        div('topIconPnl', div('logInScreen')),
        div('topTitlePnl', div('clientTittle', 'Asha Pharma'), div('subtitleLabel', 'Sales force automation')),
      ),
      div(
        'middleHpnlOuter',
        div('middleHpnlTopClick navText', 'Sales'),
        ...[
          'favouriteImgSlide',
          'workflowImgSlide',
          'colaborateImgSlide',
          'veltoexplorerImgSlide',
          'dashboardImgSlide',
        ].map((name) => row(div(name), name)),
      ),
      div('topBtnPnl', button('topBtnCSS favBtn', 'Favourites')),
    ),
  ],
  buttons: () => [
    named(
      'In a light bar',
      row(
        ...wizard(),
        button('addIcon icon-add', 'Add'),
        button('deleteIcon icon-delete', 'Delete'),
        button('finishButtonIcon icon-finish', 'Finish'),
        button('editButtonIcon icon-cancel', 'Edit'),
      ),
    ),
    named(
      'In a coloured bar',
      h('div', { class: 'header' }, row(...wizard(), button('searchButton'), button('filterIcon'))),
    ),
    named(
      'Actions',
      row(...['approve', 'edit', 'add', 'cancel', 'xls'].map((name) => button(`${name}ButImage icon-general`, name))),
    ),
    named(
      'Pills',
      row(button('large', 'Large'), button('large blue awesome', 'Blue'), button('large red awesome', 'None')),
    ),
    named(
      'Popup header',
      div(
        'contentHeaderPopup',
        button('cancelButton icon-cancel', 'Cancel'),
        button('doneButton icon-tick', 'Done'),
        div('popupTitle', 'Options'),
      ),
    ),
    named(
      'Words of the icon font',
      row(
        ...['find', 'filter', 'action', 'tag', 'scope', 'attachment'].map((word) =>
          div('base_icons sidePaneloptionsIcon', word),
        ),
      ),
    ),
    named(
      'Switches',
      row(
        onOff('onoffswitch', false),
        onOff('onoffswitch', true),
        onOff('flipswitch', false),
        onOff('flipswitch', true),
      ),
    ),
  ],
  // The lists hold one class for each button, split at the blanks; a button with two classes would
  // need another separator.
  pictures: () => [
    ...Object.entries({
      Buttons:
        'homeIcon approveButtonIcon rejectButtonIcon deselectButtonIcon refreshIcon filterIcon optionsIcon downloadImg add_Button searchButton searchOptionButton listIcon listIcon_selected documentIcon documentIcon_selected TableIcon TableIcon_selected viewDBIcon openDBIcon',
      'Side panel': 'quickFltrPnlLbl-css actionPnlLbl-css searchIcnPnlLbl-css tagPnlLbl-css FindLbl-css',
      Calendar: 'refresh_Button add_ButtonNew confirm_Button submit_Button export2Xsl_Button sync_Button',
      Tiles:
        'favouriteImg workflowImg colaborateImg veltoexplorerImg dashboardImg iconListImage myStreamImg myGroupImg myCircleImg',
      Modules:
        'factoryIcon warehouseIcon officeIcon SFAIcon MFGIcon SCMIcon WMSIcon BIIcon FINIcon ADMIcon RNDIcon PITIcon SYSIcon TRVIcon veltoIcon appSwitch',
      'Row actions': 'actionViewLbl actionAddLbl actionEditLbl actionReportLbl actionProcessLbl',
      'The user': 'logouticon settingIcon myPlacesIcon myActivityIcon assistantIcon',
    }).map(([name, classes]) => named(name, row(...classes.split(' ').map((style) => button(style))))),
  ],
  fields: () =>
    frame(
      'New order',
      [
        named(
          'Order',
          floating('input', 'uiTextFieldEditor', 'Customer'),
          floating('input', 'uiTextFieldEditor', 'Remarks', 'Deliver in the morning'),
          floating('textarea', 'uiTextAreaStyleEditor', 'Address', '14 Lake Road, Pune'),
          floating('select', 'materializedListBoxEditor', 'Priority', 'Normal'),
          row(
            h('label', { class: 'switch' }, h('input', { type: 'checkbox' }), div('slider round')),
            h(
              'label',
              { class: 'switchOnOff' },
              h('input', { type: 'checkbox', checked: true }),
              div('sliderOnOff round'),
            ),
          ),
        ),
      ],
      wizard(),
    ),
  signin: () => [
    h(
      'div',
      { style: 'display:grid;gap:16px;justify-items:center;padding:32px 16px' },
      h('input', { class: 'userIdTextBox', placeholder: 'User Id' }),
      h('input', { class: 'passwordTextBox', placeholder: 'Password' }),
      h('input', { class: 'serverNameTextBox', placeholder: 'Server' }),
      button('logInBtn', 'Login'),
      row(button('settingBtn', 'Settings'), button('forgotPassword', 'Forgot password?')),
    ),
  ],
  popups: () => [
    named(
      'Coloured popups',
      row(
        ...['red', 'blue', 'gray', 'green', 'violet'].map((colour) =>
          div(
            'popup_container',
            div(`popup_title_${colour}`, 'Confirm'),
            div('popup_message', 'Send the order now?'),
            button(`popup_ok_${colour}`, 'Ok'),
            button('popup_cancel', 'Cancel'),
          ),
        ),
      ),
    ),
    named(
      'Bubbles',
      row(
        div('bubblebox', 'A bubble'),
        div('bubblebox top', 'A bubble'),
        div('infoSimplePanel', div('htmlInfo', 'Help for this screen')),
      ),
    ),
    named('Messages', row(div('msg-error'), div('msg-information'), div('msg-warning'), div('msg-question'))),
    named(
      'Busy',
      h('div', { style: 'background:#333;padding:16px' }, div('newLoadingPnl'), div('busyIndicatorMessage', 'Loading')),
    ),
  ],
  classes: () => [everyClass()],
};

const parameters = new URLSearchParams(location.search);
/**
 * A missing parameter falls back to the first entry, so ?scene=menu alone means Mobile, version 14
 * and web start. A value that is present is taken as it stands, so it must be one of the choices.
 */
const optionOf = (choice: Choice) => parameters.get(choice) ?? choices[choice][0]!;

async function showScene(): Promise<void> {
  const device = optionOf('device') as DeviceClass;
  const theme = optionOf('theme');
  const version = optionOf('version');
  const isNative = device !== 'Other' && version !== 'in a browser';
  // iPad with version 6 gives iOS, Tablet with the same version gives Android, and either of them
  // in a browser gives Other.
  const os = !isNative ? 'Other' : device.startsWith('i') ? 'iOS' : 'Android';
  VeltoGlobal.getInstance().callerInterface = os === 'Other' ? 'BROWSER' : 'MOBILE';
  setDeviceDetails(os, device, version);
  await chooseTheme(device);
  // Web start is no theme to switch to: it means keeping what chooseTheme has set.
  if (theme !== 'web start') await switchTheme(theme, device);
  document.body.style.margin = '0';
  // Called after the theme has been awaited, because everyClass can list just the sheets that are
  // in the page by now.
  document.body.append(...scenes[optionOf('scene')]!());
}

function showControls(): void {
  const view = h('iframe', { style: 'border:1px solid #999;margin-top:12px' });
  // The names of the selects are the keys of choices, so the form's data is already the query that
  // showScene reads.
  const controls = Object.entries(choices).map(([name, options]) =>
    h(
      'label',
      { style: 'margin-right:12px' },
      `${name} `,
      h('select', { name }, ...options.map((text) => h('option', {}, text))),
    ),
  );
  const form = h('form', {}, ...controls);
  const show = () => {
    const chosen = new URLSearchParams(new FormData(form) as unknown as Record<string, string>);
    // 320 × 568 becomes width 320 and height 568. Each size needs the same sign with a blank on
    // both sides.
    [view.width, view.height] = chosen.get('size')!.split(' × ') as [string, string];
    // A query alone resolves against the address of this page, so the frame loads the page anew,
    // now with a scene. The size goes along, but showScene does not use it.
    view.src = `?${chosen}`;
  };
  form.addEventListener('change', show);
  document.body.append(form, view);
  show();
}

// The frame's own address has a scene, which keeps it from showing the controls and another frame
// within itself.
if (parameters.has('scene')) void showScene();
else showControls();
