/*
 * Tests the zip reader on archives built byte by byte, so that single header fields can be made
 * false. zipOf writes the local headers with their data, then the central directory, then the end
 * record. The tests then cover sound archives, archives that readZip refuses outright, and entries
 * that fail only when they are read.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { deflateRawSync } from 'node:zlib';
import { readZip } from './zip-reader.ts';

interface Member {
  name: string;
  body: string;
  method?: number;
  flags?: number;
  /** What the directory says the unpacked size is. */
  size?: number;
  localSignature?: number;
}

/**
 * Local headers carry just a signature and a name length; method, flags and sizes stand in the
 * directory alone, so a reader has to take them from there.
 */
function zipOf(members: readonly Member[]): Buffer {
  const locals: Buffer[] = [];
  const headers: Buffer[] = [];
  let offset = 0;
  for (const { name, body, method = 8, flags = 0, size, localSignature = 0x04034b50 } of members) {
    // Any method other than 8 leaves the bytes as they are, so method 12 is merely a false label.
    const packed = method === 8 ? deflateRawSync(body) : Buffer.from(body);
    const nameBytes = Buffer.from(name);
    const local = Buffer.alloc(30);
    local.writeUInt32LE(localSignature, 0);
    local.writeUInt16LE(nameBytes.length, 26);
    const header = Buffer.alloc(46);
    header.writeUInt32LE(0x02014b50, 0);
    header.writeUInt16LE(flags, 8);
    header.writeUInt16LE(method, 10);
    header.writeUInt32LE(packed.length, 20);
    header.writeUInt32LE(size ?? Buffer.byteLength(body), 24);
    header.writeUInt16LE(nameBytes.length, 28);
    // The upper half holds the Unix mode, here that of a symbolic link. The shift gives a negative
    // number, which writeUInt32LE would reject; >>> 0 makes it unsigned.
    header.writeUInt32LE((0o120777 << 16) >>> 0, 38);
    header.writeUInt32LE(offset, 42);
    locals.push(local, nameBytes, packed);
    headers.push(header, nameBytes);
    // Advanced after the header has been written, so each header points at the start of its own
    // local header.
    offset += local.length + nameBytes.length + packed.length;
  }
  const directory = Buffer.concat(headers);
  const end = Buffer.alloc(22);
  end.writeUInt32LE(0x06054b50, 0);
  end.writeUInt16LE(members.length, 10);
  end.writeUInt32LE(directory.length, 12);
  end.writeUInt32LE(offset, 16);
  // Nine bytes follow the end record, so a reader cannot expect it at a fixed distance from the
  // end.
  return Buffer.concat([...locals, directory, end, Buffer.from('a comment')]);
}

test('entries are listed in order and unpacked on request', async () => {
  const entries = readZip(
    zipOf([
      { name: 'dir/', body: '', method: 0 },
      { name: 'dir/grüße.txt', body: 'hello '.repeat(1000) },
      { name: 'stored', body: 'as it is', method: 0 },
      { name: 'no size', body: 'twelve bytes', size: 0 },
    ]),
  );
  assert.deepEqual(
    entries.map(({ name, isDirectory, size }) => [name, isDirectory, size]),
    [
      ['dir/', true, 0],
      ['dir/grüße.txt', false, 6000],
      ['stored', false, 8],
      ['no size', false, 0],
    ],
  );
  assert.equal((entries[1]?.unixMode ?? 0) & 0xf000, 0xa000);
  // The limit equals the size of the largest body, 6 * 1000 bytes, so a body that just reaches it
  // must still be read.
  const bodies = await Promise.all(entries.map((entry) => entry.read(6000)));
  assert.deepEqual(bodies.map(String), ['', 'hello '.repeat(1000), 'as it is', 'twelve bytes']);
});

test('one unsound entry refuses the archive before anything is unpacked', () => {
  const good = { name: 'a', body: 'a' };
  const sound = zipOf([good]);
  // Cutting 40 bytes off the front leaves an end record whose offset and size no longer fit before
  // it; one byte added in front makes the offset miss the first directory header by one.
  const cases: [Buffer, string][] = [
    [Buffer.from('PK'), 'invalid zip: missing central directory'],
    [sound.subarray(40), 'invalid zip central directory'],
    [Buffer.concat([Buffer.from('x'), sound]), 'invalid zip central directory entry'],
    [zipOf([good, { ...good, flags: 1 }]), 'encrypted zip entries are not supported'],
    [zipOf([good, { ...good, method: 12 }]), 'unsupported zip compression method: 12'],
  ];
  for (const [archive, message] of cases) assert.throws(() => readZip(archive), { message });
});

test('an entry that lies about its size is not unpacked past it', async () => {
  const bomb = 'x'.repeat(50_000_000);
  // A stated size of 10 caps unpacking at 10 bytes, while a size of 0 counts as unknown and leaves
  // the caller's 1000 as the cap. A stated 1001 is over that limit, although the body is a single
  // byte.
  const cases: [Member, message: string][] = [
    [{ name: 'a', body: bomb, size: 10 }, 'zip entry unpacks to more than 10 bytes: p'],
    [{ name: 'a', body: bomb, size: 0 }, 'zip entry unpacks to more than 1000 bytes: p'],
    [{ name: 'a', body: 'x', size: 1001 }, 'zip file too large: p'],
    [{ name: 'a', body: 'x', size: 2 }, 'zip entry size mismatch: p'],
    [{ name: 'a', body: 'x', size: 2, method: 0 }, 'zip entry size mismatch: p'],
    [{ name: 'a', body: 'x', localSignature: 1 }, 'invalid zip local header: a'],
  ];
  for (const [member, message] of cases) {
    // Listing succeeds even with a wrong local signature, as local headers are checked only on
    // reading.
    const [entry] = readZip(zipOf([member]));
    assert.ok(entry);
    await assert.rejects(entry.read(1000, 'p'), { message });
  }
});
