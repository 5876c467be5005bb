import { expect, it } from 'vitest';
import { readPageData } from './page-data';

it('reads an assigned object whose texts hold braces and quotes', () => {
  const data = { title: 'Smile :-} "really"', path: 'C:\\', nested: { list: [{ open: '{{' }] } };
  const html = `<script>var ytData = null;</script><script>var ytData = ${JSON.stringify(data)};var other = {};</script>`;
  expect(readPageData(html, 'ytData')).toEqual(data);
});

it('fails on a page without the object', () => {
  expect(() => readPageData('<title>Before you continue</title>', 'ytData')).toThrow('holds no ytData');
});
