export const OWNER_CHECKLIST_NAME = 'Corvellan-Owner-Recovery-Checklist.md';

export const ownerChecklist = [
  '# Corvellan Halvane Owner Recovery Checklist',
  'Keep control of the outside accounts that you use with this program, and of their recovery codes: streaming platforms, the picture provider, a relay for guests, your domain.',
  'The program runs from its source folder. Keep a copy of that folder, in the version that you run, somewhere other than this computer. No backup of this panel holds it.',
  'To back up, choose "Administrator login" in the desktop program’s Corvellan menu, sign in, open Admin Controls, and under Security & Recovery press "Save Encrypted Recovery Backup". Keep every .qvbackup file, the manifest among them, off this computer, and the passphrase apart from them. Without the passphrase nobody can read the backup.',
  'To recover the source, put your copy on the new computer, install Node 20 or newer, and type `npm start` in its folder once.',
  'To read a backup, type there: `npm run restore -- <backup id>-manifest.qvbackup <new folder>`. It asks for the passphrase, checks every part and names one that is missing or changed, and refuses a folder that is not empty. It writes a data folder, and leaves the running service untouched. Start on it with `CORVELLAN_DATA=<new folder> npm start`. The administrator has a new password, in `service/administrator-password.txt`.',
  'Accounts, pairings, listings and statistics lie in `service/service.db` of the data folder, and stored files in `uploads`, `shared-library` and `releases` beside it. A restored folder also has `configuration.json` (the settings, with your providers’ keys) and `browser-workspace.json` (playlists, songs, library, mixer, lights, screens). The desktop program takes the second in when it first starts on that folder. It doesn’t read the first: give the settings that you need anew.',
  'Try a restore before you need one, on a separate deployment: another computer, or this one with other ports.',
  'At a new address or domain, set CORVELLAN_NETWORK_ADDRESS and CORVELLAN_GUEST_ADDRESS anew, bring a certificate for it, and give receivers and phones their new links.',
  'Before you switch over: sign in as a customer, play an upload and a shared background, open a project file, and connect the streaming platforms again.',
  'Customers keep their passwords. Whoever has lost theirs needs a single-use link from you, under Customer Passwords; confirm first who is asking.',
  'A backup doesn’t cover the source, your domain, cookies, snapshots, song audio, recordings, files from phones, camera logins, the routes of the lights, device permissions or access to platforms. Its saved workspace is that of the browser which made it: one made in a plain browser lacks the desktop program’s playlists. Save your services as project files too: those open directly.',
].join('\n\n');
