/*
 * Pins which base URLs are accepted, which are refused as malformed and which as forbidden, mostly
 * through `validateBaseUrl`, so that the URL parser's rewriting of hosts is covered as well. The
 * host helpers are also tested directly, with spellings that the parser would have changed first.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isLoopbackApiHost, parseIpv4, validateBaseUrl } from './base-url.ts';

const outcomeOf = (baseUrl: unknown) => {
  const check = validateBaseUrl(baseUrl);
  return check.error ?? check.parsed?.href;
};

test('hosts are judged by the address they stand for, however it is written', () => {
  // Neighbours of blocked ranges must pass: 172.15 and 172.32 enclose 172.16 to 172.31.
  // `fd12.example.com` is a name, since the IPv6 pattern wants a colon after `fd12`.
  const allowed = [
    'localhost:1234',
    '127.0.0.1:8080',
    '[::1]:8080',
    '2130706433', // 127.0.0.1
    '0177.0.0.1',
    '[::ffff:127.0.0.1]',
    '172.15.0.1',
    '172.32.0.1',
    '100.128.0.1',
    '[fec0::1]',
    'api.example.com',
    'fd12.example.com',
  ];
  const blocked = [
    '0.0.0.0',
    '10.1.2.3',
    '10.1.2.3.',
    '0x0a000001', // 10.0.0.1
    '100.64.0.1',
    '169.254.169.254',
    '172.16.0.1',
    '192.168.1.10',
    '224.0.0.1',
    '255.255.255.255',
    '[::]',
    '[fd12:3456::1]',
    '[fe80::1]',
    '[::ffff:10.0.0.1]',
  ];
  for (const host of allowed) assert.ok(validateBaseUrl(`http://${host}/v1`).parsed, host);
  for (const host of blocked) {
    assert.deepEqual(
      validateBaseUrl(`https://${host}/v1`),
      { error: 'Internal IPs blocked', forbidden: true },
      host,
    );
  }
});

test('only absolute http and https addresses pass, without their trailing slashes', () => {
  assert.equal(outcomeOf('http://localhost:11434/v1//'), 'http://localhost:11434/v1');
  for (const other of ['ftp://example.com', 'file:///etc/passwd']) {
    assert.equal(outcomeOf(other), 'Only http/https allowed');
  }
  // `String` throws for an object without a prototype; that must become an error result too.
  for (const unusable of ['', 'example.com/v1', undefined, null, 7, Object.create(null)]) {
    assert.equal(outcomeOf(unusable), 'Invalid baseUrl');
  }
});

test('a host text may come in capitals, in brackets and with a final dot', () => {
  assert.ok(isLoopbackApiHost('LOCALHOST.'));
  assert.ok(isLoopbackApiHost('[::1]'));
  assert.deepEqual(parseIpv4('010.0.0.1'), [10, 0, 0, 1]);
  for (const text of ['1.2.3', '1.2.3.4.5', '1.2.3.256', '+1.2.3.4']) {
    assert.equal(parseIpv4(text), undefined, text);
  }
});
