/*
 * Calls `findService` against a temporary data folder that is new for each test. What one call or
 * `chooseService` stores there decides what later calls answer, so the order of the steps within a
 * test is part of what is checked. The last two tests follow the same choices through to the mark
 * that `serviceMark` derives from the settings.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { chooseService, serviceMark } from '@base/client/chosenService';
import { localFolder } from '@base/client/localFolder';
import { ownServiceFile, readSettings } from '@base/settings';
import { findService } from './findService';

const remote = 'http://192.168.1.20:21080';
const other = 'http://192.168.1.21:21080';
let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'service-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
});

/**
 * `named` plays the part of ZYVO_SERVICE and `origin` that of the address the client was fetched
 * from, which counts only while no choice is stored.
 */
const find = (named?: string, origin?: string) =>
  findService(folder, origin, { ZYVO_DATA: folder, ZYVO_SERVICE: named });

function changeOwnPort(port: string): void {
  mkdirSync(dirname(ownServiceFile(folder, 'port')), { recursive: true });
  writeFileSync(ownServiceFile(folder, 'port'), port);
}

it('stays with the service that was named last and has answered, until another is named', () => {
  const own = find();
  expect(new URL(own).hostname).toBe('zyvo.localhost');
  expect(find(undefined, other)).toBe(other);
  // Naming a remote service leaves no trace by itself: the next call falls back to the origin
  // again.
  expect(find(remote)).toBe(remote);
  expect(find(undefined, other)).toBe(other);
  // Does what otherwise happens once the named service has answered, so from here on the remote
  // one wins over the origin.
  chooseService(folder, remote);
  expect(find(undefined, other)).toBe(remote);
  expect(find(other)).toBe(other);
  expect(find()).toBe(remote);
  // The own service is stored as soon as it is named, without waiting for an answer, hence the
  // next line gets it despite another origin.
  expect(find('local')).toBe(own);
  expect(find(undefined, other)).toBe(own);

  // A client that starts itself anew, and one that is installed from the service's page, name it by its
  // address, which may change.
  expect(find(own)).toBe(own);
  // Though chosen by its full address, the own service is followed to its new port and host below.
  chooseService(folder, own);
  changeOwnPort('21999');
  expect(find()).toBe('http://zyvo.localhost:21999');
  writeFileSync(ownServiceFile(folder, 'host'), '192.168.1.7');
  expect(find()).toBe('http://192.168.1.7:21999');
});

const markOf = (service?: string) =>
  serviceMark(readSettings({ ZYVO_DATA: folder, ZYVO_SERVICE: service }));

it('names the service with all that is kept for it, also when the port of the own one changes', () => {
  const own = find();
  const mark = markOf(own);
  // Four different values: the three services differ from each other, and none has the empty mark.
  expect(new Set([mark, markOf(remote), markOf(other), '']).size).toBe(4);
  changeOwnPort('21999');
  expect(markOf(find())).toBe(mark);
  // With the port moved to 21999, the former address is no longer the own one and counts as a
  // different service.
  expect(markOf(own)).not.toBe(mark);
});

it('leaves what versions without such names have kept to the service of that time', () => {
  mkdirSync(join(localFolder(folder), 'shell'), { recursive: true });
  writeFileSync(join(localFolder(folder), 'service'), `${remote}\n`);
  // The first call settles whom the unmarked data belongs to, before `find('local')` changes the
  // choice. The empty mark therefore stays with the remote service.
  find(other);
  find('local');
  expect(markOf(remote)).toBe('');
  expect(markOf(other)).not.toBe('');
  expect(markOf()).not.toBe('');
});
