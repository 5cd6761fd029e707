import { h } from '../../src/kit/index.ts';
import { startPhoneApp } from '../../src/app/index.ts';

// The phone's start page, as a company has it whose users sign in by their mobile number.
const page = new DOMParser().parseFromString(await (await fetch('./index.html')).text(), 'text/html');
document.body.append(...page.body.children, h('div', { id: 'otp-host-url', hidden: true }, location.origin));
void startPhoneApp();
