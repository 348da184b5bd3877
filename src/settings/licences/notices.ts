// The notices that go with every copy of the app.

const mitNotice = (copyright: string) => `MIT License

Copyright (c) ${copyright}

Permission is hereby granted, free of charge, to any person obtaining a copy
of this software and associated documentation files (the "Software"), to deal
in the Software without restriction, including without limitation the rights
to use, copy, modify, merge, publish, distribute, sublicense, and/or sell
copies of the Software, and to permit persons to whom the Software is
furnished to do so, subject to the following conditions:

The above copyright notice and this permission notice shall be included in all
copies or substantial portions of the Software.

THE SOFTWARE IS PROVIDED "AS IS", WITHOUT WARRANTY OF ANY KIND, EXPRESS OR
IMPLIED, INCLUDING BUT NOT LIMITED TO THE WARRANTIES OF MERCHANTABILITY,
FITNESS FOR A PARTICULAR PURPOSE AND NONINFRINGEMENT. IN NO EVENT SHALL THE
AUTHORS OR COPYRIGHT HOLDERS BE LIABLE FOR ANY CLAIM, DAMAGES OR OTHER
LIABILITY, WHETHER IN AN ACTION OF CONTRACT, TORT OR OTHERWISE, ARISING FROM,
OUT OF OR IN CONNECTION WITH THE SOFTWARE OR THE USE OR OTHER DEALINGS IN THE
SOFTWARE.`;

export const TAMSEL_COPYRIGHT = '2026 The Tamsel authors';
export const SMARTVA_COPYRIGHT = '2018 Institute for Health Metrics and Evaluation';

export const TAMSEL_MIT_NOTICE = mitNotice(TAMSEL_COPYRIGHT);
export const SMARTVA_MIT_NOTICE = mitNotice(SMARTVA_COPYRIGHT);

export const WHO_ICD11_CONTENT_LICENSE_URL = 'https://creativecommons.org/licenses/by-nd/3.0/igo/';
export const WHO_ICD11_SOFTWARE_TERMS_URL = 'https://icd.who.int/en/docs/icd11-license.pdf';

export const WHO_VA_NOTICE = `Independent implementation notice
=================================

This package is an independent software implementation of the 2022 WHO verbal
autopsy instrument. It is not affiliated with, sponsored by or endorsed by the
World Health Organization. The name WHO only identifies the source instrument.
The WHO logo is not used, and must not be used to promote this package.

The MIT License applies to the software implementation. It does not replace or
override the copyright or the licence that governs the content of the source
questionnaire.

Source instrument
-----------------

World Health Organization. 2022 WHO verbal autopsy instrument. Geneva: World
Health Organization; 2022.

https://www.who.int/publications/m/item/2022-who-verbal-autopsy-instrument

WHO identifies the source instrument as licensed under Creative Commons
Attribution-NoDerivatives 3.0 IGO (CC BY-ND 3.0 IGO):

${WHO_ICD11_CONTENT_LICENSE_URL}

Users remain responsible for complying with those terms, including attribution
and the restrictions on adaptations. The built-in questionnaire follows the
question numbers, answer values and skip logic of the source instrument, but its
English wording is our own, not WHO's. A project that uses WHO's wording brings
it in itself.

The Hindi wording is our own too. It is not an official WHO translation and has
not been validated as one. Where a Hindi text is missing, the English is shown.`;
