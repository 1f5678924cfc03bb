/*
 * Sets up a group for tests by the same commands and pages that clients use, so joining is
 * exercised along with it. `addGroup` creates the group, lets the members in, and returns what
 * later requests need to name it.
 */
import type { ShareDirOwner } from '@protocol';
import { browserCookie, type TestService, type TestUser } from '../testing';

export interface TestGroup {
  key: string;
  owner: ShareDirOwner;
  /** Answers the address of an invitation. */
  invite(by?: TestUser): Promise<string>;
}

/** A group of the creator, which the members have joined by an invitation. */
export async function addGroup(
  service: TestService,
  dir_name: string,
  creator: TestUser,
  members: TestUser[] = [],
): Promise<TestGroup> {
  const { dir } = await creator.command('ShareDirDirCreate', { dir_name });
  const key = dir!.dir_item!.dir_key!;
  const owner_uin = creator.tickets.uin;
  const invite = async (by = creator) => {
    // `owner_uin` stays the creator's, even when another member gives the invitation.
    const request = { share_type: 1, dir_list: [{ dir_key: key, owner_uin }] };
    return (await by.command('ZyvoShareAddV2', request)).raw_url!;
  };
  // Members join one after another, each by a fresh invitation of the creator.
  for (const member of members) {
    const headers = { cookie: await browserCookie(service, member) };
    await fetch(await invite(), { method: 'POST', headers });
  }
  return { key, owner: { share_root_dir_uin: owner_uin, share_root_dir_key: key }, invite };
}
