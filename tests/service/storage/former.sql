PRAGMA foreign_keys = OFF;
BEGIN TRANSACTION;
CREATE TABLE agentBatches (
         id TEXT PRIMARY KEY, agentKey TEXT NOT NULL REFERENCES agentKeys ON DELETE CASCADE, scene INTEGER NOT NULL,
         label TEXT NOT NULL, last INTEGER NOT NULL, changes INTEGER NOT NULL DEFAULT 0, undone INTEGER, bytes INTEGER NOT NULL DEFAULT 0);
CREATE TABLE agentCalls (
         id INTEGER PRIMARY KEY AUTOINCREMENT, agentKey TEXT NOT NULL REFERENCES agentKeys ON DELETE CASCADE,
         tool TEXT NOT NULL, scene TEXT NOT NULL, ok INTEGER NOT NULL, at INTEGER NOT NULL);
CREATE TABLE agentChanges (
         id INTEGER PRIMARY KEY AUTOINCREMENT, batch TEXT NOT NULL REFERENCES agentBatches ON DELETE CASCADE,
         kind INTEGER NOT NULL, what TEXT NOT NULL, before TEXT NOT NULL, after TEXT NOT NULL, more TEXT NOT NULL);
CREATE TABLE agentKeys (
         id TEXT PRIMARY KEY, person INTEGER NOT NULL, name TEXT NOT NULL, hint TEXT NOT NULL, hash TEXT NOT NULL UNIQUE,
         made INTEGER NOT NULL, used INTEGER);
CREATE TABLE agentStops (scene INTEGER PRIMARY KEY REFERENCES scenes ON DELETE CASCADE, until INTEGER NOT NULL);
CREATE TABLE animations (
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, element TEXT NOT NULL, type TEXT NOT NULL,
         content TEXT NOT NULL, PRIMARY KEY (scene, element));
INSERT INTO "animations" VALUES(1873382361,'1','TEXT','[{"n":1}]');
CREATE TABLE answers (
         person INTEGER NOT NULL, request TEXT NOT NULL, key TEXT NOT NULL, body TEXT NOT NULL, at INTEGER NOT NULL, bytes INTEGER NOT NULL DEFAULT 0,
         PRIMARY KEY (person, request, key)) WITHOUT ROWID;
CREATE TABLE approvals (  -- each request to list a scene for everybody: "pending", "accepted", "rejected", "revoked"
         id INTEGER PRIMARY KEY AUTOINCREMENT, scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE,
         status TEXT NOT NULL DEFAULT 'pending', message TEXT NOT NULL, reason TEXT NOT NULL DEFAULT '',
         made TEXT NOT NULL DEFAULT (strftime('%Y-%m-%d %H:%M:%S', 'now', 'localtime')),
         decided TEXT NOT NULL DEFAULT '');
CREATE TABLE catalogue (
         id INTEGER PRIMARY KEY, category INTEGER NOT NULL REFERENCES catalogueCategories, name TEXT NOT NULL,
         description TEXT NOT NULL DEFAULT '', file TEXT NOT NULL, image TEXT NOT NULL DEFAULT '', license TEXT NOT NULL DEFAULT '', seconds REAL NOT NULL DEFAULT 0, owner INTEGER NOT NULL DEFAULT 0);
CREATE TABLE catalogueCategories (
         id INTEGER PRIMARY KEY, type TEXT NOT NULL, name TEXT NOT NULL, image TEXT NOT NULL DEFAULT '',
         parent INTEGER NOT NULL DEFAULT 0);
CREATE TABLE categories (id INTEGER PRIMARY KEY, name TEXT NOT NULL);
CREATE TABLE documentVersions (
         document INTEGER NOT NULL REFERENCES documents ON DELETE CASCADE, version INTEGER NOT NULL,
         content TEXT NOT NULL, at INTEGER NOT NULL DEFAULT 0, PRIMARY KEY (document, version));
INSERT INTO "documentVersions" VALUES(1,1,X'1F8B0800000000000003DDC14B0A80300C05C0BBBCB5183F1562AF222EDA266A41446D0541BCBBF770E641D29CE33627D8E72DB0C790AF5361715CBA664BB4E8A934C55513F5AE09D24957B118C3DCB26FC5ABF36692D04BCDE4CA7D9B51E0801D70FF04C6F703BA92F02B26010000',1798883601);
CREATE TABLE documents (
         id INTEGER PRIMARY KEY AUTOINCREMENT, owner INTEGER NOT NULL, kind TEXT NOT NULL, version INTEGER NOT NULL,
         header TEXT NOT NULL, name TEXT, made TEXT, edited INTEGER NOT NULL DEFAULT 0, dropped INTEGER);
INSERT INTO "documents" VALUES(1,2,'quizzes',1,'{"title":"Quiz","sub":null,"thumb":null,"tags":null}','q_769agbpnvbty66eg',NULL,1,NULL);
CREATE TABLE elements (
         id INTEGER PRIMARY KEY AUTOINCREMENT, scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE,
         kind INTEGER NOT NULL, number TEXT NOT NULL, content TEXT NOT NULL);
INSERT INTO "elements" VALUES(1,1873382361,3,'1','{"randomNumber":"1","Text":"Table","doc":2008855374,"quiz":"q_769agbpnvbty66eg"}');
INSERT INTO "elements" VALUES(2,1873382361,3,'2','{"randomNumber":"2","Text":"Lamp","parent":"1","Fichier":"quelt://here/files/9a2cd5d508d448838b3dbeab4fdc9d18/a.png"}');
INSERT INTO "elements" VALUES(3,1873382361,3,'3','{"randomNumber":"3","Text":"pdf:77 pdf:78"}');
CREATE TABLE features (name TEXT PRIMARY KEY, steps INTEGER NOT NULL) WITHOUT ROWID;
INSERT INTO "features" VALUES('accounts',5);
INSERT INTO "features" VALUES('agentBatches',2);
INSERT INTO "features" VALUES('agentKeys',1);
INSERT INTO "features" VALUES('agentStops',1);
INSERT INTO "features" VALUES('animations',1);
INSERT INTO "features" VALUES('answers',2);
INSERT INTO "features" VALUES('approvals',1);
INSERT INTO "features" VALUES('catalogue',4);
INSERT INTO "features" VALUES('documents',5);
INSERT INTO "features" VALUES('elements',2);
INSERT INTO "features" VALUES('events',2);
INSERT INTO "features" VALUES('fileUses',1);
INSERT INTO "features" VALUES('friendRequests',1);
INSERT INTO "features" VALUES('friends',1);
INSERT INTO "features" VALUES('invitations',1);
INSERT INTO "features" VALUES('labs',4);
INSERT INTO "features" VALUES('library',3);
INSERT INTO "features" VALUES('notebooks',2);
INSERT INTO "features" VALUES('pages',1);
INSERT INTO "features" VALUES('presence',1);
INSERT INTO "features" VALUES('readings',1);
INSERT INTO "features" VALUES('sceneUses',1);
INSERT INTO "features" VALUES('scenes',6);
INSERT INTO "features" VALUES('sessionAnswered',1);
INSERT INTO "features" VALUES('sessionDeciders',2);
INSERT INTO "features" VALUES('sessionLaunches',2);
INSERT INTO "features" VALUES('sessionResults',2);
INSERT INTO "features" VALUES('sessionTeams',2);
INSERT INTO "features" VALUES('sessions',4);
INSERT INTO "features" VALUES('sharing',1);
INSERT INTO "features" VALUES('shownDocuments',2);
INSERT INTO "features" VALUES('spaces',3);
INSERT INTO "features" VALUES('templates',1);
INSERT INTO "features" VALUES('uploads',1);
CREATE TABLE fileUses (
         place TEXT NOT NULL, row TEXT NOT NULL, file TEXT NOT NULL, PRIMARY KEY (place, row, file)) WITHOUT ROWID;
INSERT INTO "fileUses" VALUES('documentVersions','1','9a2cd5d508d448838b3dbeab4fdc9d18');
INSERT INTO "fileUses" VALUES('elements','2','9a2cd5d508d448838b3dbeab4fdc9d18');
INSERT INTO "fileUses" VALUES('library','1196081478','9a2cd5d508d448838b3dbeab4fdc9d18');
INSERT INTO "fileUses" VALUES('library','2008855374','cb8b97e7652147e59d09c41875f57657');
CREATE TABLE friendRequests (id TEXT PRIMARY KEY, sender INTEGER NOT NULL, recipient INTEGER NOT NULL, message TEXT NOT NULL, status TEXT NOT NULL DEFAULT 'pending', created TEXT NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%SZ')), responded TEXT, expires TEXT NOT NULL);
CREATE TABLE friends (  -- both ways
         person INTEGER NOT NULL, friend INTEGER NOT NULL, since TEXT NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%SZ')),
         PRIMARY KEY (person, friend)) WITHOUT ROWID;
CREATE TABLE invitations (
         id TEXT PRIMARY KEY, sender INTEGER NOT NULL, recipient INTEGER NOT NULL,
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, room TEXT NOT NULL, mode TEXT NOT NULL,
         message TEXT NOT NULL, status TEXT NOT NULL DEFAULT 'pending',
         waives INTEGER NOT NULL,  -- the sender may let people in without the scene's password
         created TEXT NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%SZ')), responded TEXT,
         expires TEXT NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%SZ', 'now', '+1 day')));
CREATE TABLE keptNotebooks (
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, person INTEGER NOT NULL,
         content TEXT NOT NULL, bytes INTEGER NOT NULL DEFAULT 0, PRIMARY KEY (scene, person));
CREATE TABLE keySecret (secret BLOB NOT NULL);
CREATE TABLE keys (
         hash TEXT PRIMARY KEY, kind INTEGER NOT NULL, person INTEGER NOT NULL, ends INTEGER NOT NULL) WITHOUT ROWID;
CREATE TABLE labSnapshots (
         id TEXT PRIMARY KEY, scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, name TEXT NOT NULL,
         at INTEGER NOT NULL, state TEXT NOT NULL, bytes INTEGER NOT NULL DEFAULT 0) WITHOUT ROWID;
INSERT INTO "labSnapshots" VALUES('snap_78eccbd8',1873382361,'Exam',1798883601,'{"n":1}',7);
CREATE TABLE labStates (  -- as each lab was left
         scene INTEGER PRIMARY KEY REFERENCES scenes ON DELETE CASCADE, state TEXT NOT NULL, hostAt INTEGER NOT NULL DEFAULT 0, bytes INTEGER NOT NULL DEFAULT 0);
INSERT INTO "labStates" VALUES(1873382361,'{"objects":{"flask":1}}',1798883601,23);
CREATE TABLE library (
         id INTEGER PRIMARY KEY AUTOINCREMENT, owner INTEGER NOT NULL, title TEXT NOT NULL, description TEXT NOT NULL,
         type TEXT NOT NULL, file TEXT NOT NULL, pages INTEGER NOT NULL, folder TEXT NOT NULL DEFAULT '',
         image TEXT NOT NULL DEFAULT '', meta TEXT NOT NULL DEFAULT '', number TEXT, place INTEGER NOT NULL DEFAULT 0);
INSERT INTO "library" VALUES(1196081478,2,'Sun','','IMG','quelt://here/files/9a2cd5d508d448838b3dbeab4fdc9d18/a.png',0,'','','',NULL,2);
INSERT INTO "library" VALUES(2008855374,2,'Sheet','','PDF','quelt://here/files/cb8b97e7652147e59d09c41875f57657/sheet.pdf',1,'','','',NULL,1);
CREATE TABLE namedPdfs (
         source INTEGER NOT NULL, row INTEGER NOT NULL, document INTEGER NOT NULL, scene INTEGER NOT NULL,
         PRIMARY KEY (source, row, document)) WITHOUT ROWID;
INSERT INTO "namedPdfs" VALUES(0,3,77,1873382361);
INSERT INTO "namedPdfs" VALUES(0,3,78,1873382361);
INSERT INTO "namedPdfs" VALUES(0,1,2008855374,1873382361);
INSERT INTO "namedPdfs" VALUES(1,1,2008855374,1873382361);
CREATE TABLE notebookPhotos (
         id TEXT PRIMARY KEY, session TEXT REFERENCES sessions ON DELETE CASCADE,
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, owner TEXT NOT NULL, person INTEGER NOT NULL,
         link TEXT NOT NULL) WITHOUT ROWID;
CREATE TABLE notebooks (
         session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE, owner TEXT NOT NULL, person INTEGER NOT NULL,
         content TEXT NOT NULL, bytes INTEGER NOT NULL DEFAULT 0, PRIMARY KEY (session, owner, person));
CREATE TABLE olderLists (
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, name TEXT NOT NULL, content TEXT NOT NULL, bytes INTEGER NOT NULL DEFAULT 0,
         PRIMARY KEY (scene, name)) WITHOUT ROWID;
INSERT INTO "olderLists" VALUES(1873382361,'events','[{"id":"1"}]',12);
CREATE TABLE openedSpaces (  -- who knew the password of a space
         space INTEGER NOT NULL REFERENCES spaces ON DELETE CASCADE, person INTEGER NOT NULL,
         PRIMARY KEY (space, person)) WITHOUT ROWID;
CREATE TABLE pages (
         id INTEGER PRIMARY KEY AUTOINCREMENT, scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE,
         page TEXT NOT NULL, name TEXT NOT NULL, person INTEGER NOT NULL, version INTEGER NOT NULL,
         made TEXT NOT NULL, changed TEXT NOT NULL, document TEXT NOT NULL, UNIQUE (scene, page));
INSERT INTO "pages" VALUES(1,1873382361,'p','Main',2,2,'2027-01-02T09:53:21.776Z','2027-01-02T09:53:21.776Z','{"version":2,"sceneId":1873382361,"pageId":"p","pageName":"Main","s":"pdf:2008855374"}');
CREATE TABLE people (
         id INTEGER PRIMARY KEY AUTOINCREMENT,
         username TEXT NOT NULL UNIQUE COLLATE NOCASE,
         email TEXT NOT NULL UNIQUE COLLATE NOCASE,
         first TEXT NOT NULL, last TEXT NOT NULL,
         password TEXT NOT NULL,
         admin INTEGER NOT NULL DEFAULT 0,
         here INTEGER NOT NULL DEFAULT 0,  -- signs in where local accounts may
         image TEXT NOT NULL DEFAULT '', avatar TEXT NOT NULL DEFAULT '',
         tours TEXT NOT NULL DEFAULT '{}', language TEXT NOT NULL DEFAULT '', looks TEXT NOT NULL DEFAULT '');
INSERT INTO "people" VALUES(1,'friend','friend@example.org','friend','Guest','',0,0,'','','{}','en','friend');
INSERT INTO "people" VALUES(2,'ada','ada@example.org','ada','Guest','',0,0,'','','{}','en','ada');
INSERT INTO "people" VALUES(3,'bob','bob@example.org','bob','Guest','',0,0,'','','{}','en','bob');
CREATE TABLE presence (person INTEGER PRIMARY KEY, online INTEGER NOT NULL, seen TEXT);
CREATE TABLE readings (  -- how far people read the documents of a space
         session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE, person INTEGER NOT NULL, scene INTEGER NOT NULL,
         edited INTEGER NOT NULL, content TEXT NOT NULL, PRIMARY KEY (session, person)) WITHOUT ROWID;
CREATE TABLE sceneCodes (
         scene INTEGER PRIMARY KEY REFERENCES scenes ON DELETE CASCADE, code TEXT NOT NULL UNIQUE);
CREATE TABLE sceneRights (
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, person INTEGER NOT NULL,
         editScene INTEGER NOT NULL, editScenarios INTEGER NOT NULL, host INTEGER NOT NULL,
         PRIMARY KEY (scene, person)) WITHOUT ROWID;
CREATE TABLE sceneUses (
         place TEXT NOT NULL, row INTEGER NOT NULL, scene INTEGER NOT NULL, reference TEXT NOT NULL,
         PRIMARY KEY (place, row, reference)) WITHOUT ROWID;
INSERT INTO "sceneUses" VALUES('elements',1,1873382361,'quizzes:q_769agbpnvbty66eg');
CREATE TABLE scenes (
         id INTEGER PRIMARY KEY AUTOINCREMENT, space INTEGER NOT NULL REFERENCES spaces ON DELETE CASCADE,
         title TEXT NOT NULL, description TEXT NOT NULL, kind TEXT NOT NULL, world TEXT NOT NULL,
         surroundings TEXT NOT NULL DEFAULT '{}',  -- the world with its place, as clients keep it
         visibility TEXT NOT NULL DEFAULT 'listed', password TEXT NOT NULL DEFAULT '', image TEXT NOT NULL DEFAULT '', approval TEXT NOT NULL DEFAULT 'approved', place INTEGER NOT NULL DEFAULT 0, bytes INTEGER NOT NULL DEFAULT 0);
INSERT INTO "scenes" VALUES(1087950278,1638768535,'M','','1','','{}','private','','','draft',1,0);
INSERT INTO "scenes" VALUES(1873382361,1466714520,'M','','1','','{}','listed','','','draft',1,335);
CREATE TABLE sessionAnswered (session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE, person INTEGER NOT NULL, document TEXT NOT NULL, run TEXT NOT NULL, question TEXT NOT NULL, PRIMARY KEY (session, person, document, run, question)) WITHOUT ROWID;
CREATE TABLE sessionEvents (
         session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE, id TEXT NOT NULL, sender INTEGER,
         content TEXT NOT NULL, PRIMARY KEY (session, id)) WITHOUT ROWID;
CREATE TABLE sessionLaunches (session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE, document TEXT NOT NULL, times INTEGER NOT NULL, PRIMARY KEY (session, document)) WITHOUT ROWID;
CREATE TABLE sessionPlayers (
         session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE, person INTEGER NOT NULL, state TEXT, held TEXT, told INTEGER NOT NULL DEFAULT 0,
         PRIMARY KEY (session, person)) WITHOUT ROWID;
CREATE TABLE sessionTeams (session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE, person INTEGER NOT NULL, team TEXT NOT NULL, PRIMARY KEY (session, person)) WITHOUT ROWID;
CREATE TABLE sessionTeamsEver (session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE, person INTEGER NOT NULL, team TEXT NOT NULL, PRIMARY KEY (session, person, team)) WITHOUT ROWID;
CREATE TABLE sessions (
         id TEXT PRIMARY KEY, scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, room TEXT NOT NULL,
         began TEXT NOT NULL DEFAULT CURRENT_TIMESTAMP, ended TEXT, heard TEXT, setup TEXT) WITHOUT ROWID;
CREATE TABLE shownDocuments (  -- "scene:7" or "documents:doc_x" names a PDF that its author might read
         document INTEGER NOT NULL, place TEXT NOT NULL, PRIMARY KEY (document, place)) WITHOUT ROWID;
INSERT INTO "shownDocuments" VALUES(2008855374,'scene:1873382361');
CREATE TABLE spaces (
         id INTEGER PRIMARY KEY AUTOINCREMENT, owner INTEGER NOT NULL, type TEXT NOT NULL, title TEXT NOT NULL,
         description TEXT NOT NULL, category TEXT NOT NULL, tags TEXT NOT NULL, see INTEGER NOT NULL,
         password TEXT NOT NULL DEFAULT '', image TEXT NOT NULL DEFAULT '',
         made TEXT NOT NULL DEFAULT (strftime('%Y-%m-%d %H:%M:%S', 'now')), place INTEGER NOT NULL DEFAULT 0);
INSERT INTO "spaces" VALUES(1466714520,2,'VR','S','','','',1,'','','2027-01-02 09:53:21',2);
INSERT INTO "spaces" VALUES(1638768535,1,'VR','S','','','',1,'','','2027-01-02 09:53:21',1);
CREATE TABLE templates (
         id INTEGER PRIMARY KEY, name TEXT NOT NULL, line TEXT NOT NULL, url TEXT NOT NULL);
CREATE TABLE unlocked (  -- who knew the password of a scene
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, person INTEGER NOT NULL,
         PRIMARY KEY (scene, person)) WITHOUT ROWID;
CREATE TABLE unusedFiles (file TEXT PRIMARY KEY, since INTEGER NOT NULL) WITHOUT ROWID;
CREATE TABLE uploads (
         name TEXT PRIMARY KEY, person INTEGER NOT NULL DEFAULT 0, bytes INTEGER NOT NULL DEFAULT 0,
         pages INTEGER NOT NULL DEFAULT 0) WITHOUT ROWID;
INSERT INTO "uploads" VALUES('9a2cd5d508d448838b3dbeab4fdc9d18',2,8192,0);
INSERT INTO "uploads" VALUES('cb8b97e7652147e59d09c41875f57657',2,8192,1);
CREATE TABLE uses (  -- what a scene or a document uses: "quizzes:12"
         user TEXT NOT NULL, reference TEXT NOT NULL, PRIMARY KEY (user, reference)) WITHOUT ROWID;
INSERT INTO "uses" VALUES('scene:1873382361','quizzes:q_769agbpnvbty66eg');
CREATE TABLE worlds (  -- ready-made surroundings that a scene can begin with
         id INTEGER PRIMARY KEY, identifier TEXT NOT NULL UNIQUE, name TEXT NOT NULL, image TEXT NOT NULL DEFAULT '', played INTEGER NOT NULL DEFAULT 0);
CREATE TABLE writtenIn (
         document INTEGER NOT NULL REFERENCES documents ON DELETE CASCADE, scene INTEGER NOT NULL,
         PRIMARY KEY (document, scene)) WITHOUT ROWID;
CREATE INDEX answersByAge ON answers (at);
CREATE INDEX answersOfPerson ON answers (person, bytes);
CREATE INDEX largeAnswers ON answers (at) WHERE bytes > 65536;
CREATE INDEX keysOfPerson ON keys (person, ends);
CREATE INDEX looksOfPeople ON people (looks);
CREATE INDEX friendRequestsOfRecipient ON friendRequests (recipient, status);
CREATE INDEX friendRequestsOfSender ON friendRequests (sender, created);
CREATE INDEX presenceOnline ON presence (online) WHERE online;
CREATE INDEX spacesOfOwner ON spaces (owner);
CREATE INDEX spacesByPlace ON spaces (place);
CREATE INDEX scenesOfSpace ON scenes (space);
CREATE UNIQUE INDEX elementsByNumber ON elements (scene, kind, number) WHERE number <> '';
CREATE INDEX elementsOfScene ON elements (scene, kind, id);
CREATE INDEX elementsByParent ON elements (scene, content ->> 'parent') WHERE content ->> 'parent' <> '';
CREATE INDEX approvalsOfScene ON approvals (scene, id);
CREATE INDEX invitationsOfRecipient ON invitations (recipient, status);
CREATE INDEX invitationsOfSender ON invitations (sender, created);
CREATE INDEX libraryOfOwner ON library (owner, id);
CREATE UNIQUE INDEX libraryByNumber ON library (owner, number) WHERE number IS NOT NULL;
CREATE INDEX libraryByPlace ON library (owner, place);
CREATE INDEX documentsOfOwner ON documents (owner, kind, id);
CREATE INDEX usesOfReference ON uses (reference);
CREATE UNIQUE INDEX documentsByName ON documents (name);
CREATE UNIQUE INDEX documentsByRequest ON documents (owner, kind, made);
CREATE INDEX documentsByEdit ON documents (owner, kind, edited);
CREATE INDEX documentsDropped ON documents (dropped) WHERE dropped IS NOT NULL;
CREATE INDEX documentVersionsByTime ON documentVersions (document, at, version);
CREATE INDEX catalogueByCategory ON catalogue (category, id);
CREATE INDEX sceneUsesOfScene ON sceneUses (scene, reference);
CREATE TRIGGER sceneUsesBegin AFTER INSERT ON sceneUses
         WHEN NOT EXISTS (SELECT 1 FROM uses WHERE user = 'scene:' || new.scene AND reference = new.reference) BEGIN
         INSERT INTO uses VALUES ('scene:' || new.scene, new.reference); END;
CREATE TRIGGER sceneUsesEnd AFTER DELETE ON sceneUses
         WHEN NOT EXISTS (SELECT 1 FROM sceneUses WHERE scene = old.scene AND reference = old.reference) BEGIN
         DELETE FROM uses WHERE user = 'scene:' || old.scene AND reference = old.reference; END;
CREATE TRIGGER sceneUsesAdd_elements AFTER INSERT ON elements BEGIN INSERT INTO sceneUses SELECT 'elements', new.id, new.scene, kind || ':' || name FROM json_each(documentsIn(new.content)) JOIN documents ON name = value; END;
CREATE TRIGGER sceneUsesChange_elements AFTER UPDATE ON elements WHEN new.content <> old.content OR new.scene <> old.scene BEGIN DELETE FROM sceneUses WHERE place = 'elements' AND row = old.id; INSERT INTO sceneUses SELECT 'elements', new.id, new.scene, kind || ':' || name FROM json_each(documentsIn(new.content)) JOIN documents ON name = value; END;
CREATE TRIGGER sceneUsesForget_elements AFTER DELETE ON elements BEGIN DELETE FROM sceneUses WHERE place = 'elements' AND row = old.id; END;
CREATE TRIGGER sceneUsesAdd_pages AFTER INSERT ON pages BEGIN INSERT INTO sceneUses SELECT 'pages', new.id, new.scene, kind || ':' || name FROM json_each(documentsIn(new.document)) JOIN documents ON name = value; END;
CREATE TRIGGER sceneUsesChange_pages AFTER UPDATE ON pages WHEN new.document <> old.document OR new.scene <> old.scene BEGIN DELETE FROM sceneUses WHERE place = 'pages' AND row = old.id; INSERT INTO sceneUses SELECT 'pages', new.id, new.scene, kind || ':' || name FROM json_each(documentsIn(new.document)) JOIN documents ON name = value; END;
CREATE TRIGGER sceneUsesForget_pages AFTER DELETE ON pages BEGIN DELETE FROM sceneUses WHERE place = 'pages' AND row = old.id; END;
CREATE INDEX olderListSizes ON olderLists (scene, bytes);
CREATE INDEX sessionsOfRoom ON sessions (room);
CREATE INDEX sessionsOfScene ON sessions (scene, began);
CREATE INDEX sessionEventsByTime ON sessionEvents (session, coalesce(content ->> 'at', ''), id);
CREATE INDEX sessionPlayersByPerson ON sessionPlayers (person, told);
CREATE INDEX sessionEventsByDocument ON sessionEvents (content ->> 'sys', content ->> 'ref', coalesce(content ->> 'at', ''), id);
CREATE INDEX sessionsByDocument ON sessionEvents (content ->> 'sys', content ->> 'ref', session);
CREATE INDEX photosOfPerson ON notebookPhotos (person, scene);
CREATE INDEX notebooksOfPerson ON notebooks (person, bytes);
CREATE INDEX keptNotebooksOfPerson ON keptNotebooks (person, bytes);
CREATE INDEX readingsOfPerson ON readings (person, scene, edited);
CREATE INDEX labSnapshotsOfScene ON labSnapshots (scene, at);
CREATE INDEX labStateSizes ON labStates (scene, bytes);
CREATE INDEX labSnapshotSizes ON labSnapshots (scene, bytes);
CREATE INDEX namedPdfsByDocument ON namedPdfs (document, scene);
CREATE TRIGGER namedPdfsNew0 AFTER INSERT ON elements BEGIN
         INSERT OR IGNORE INTO namedPdfs SELECT 0, new.id, value, new.scene FROM json_each(pdfsIn(new.content)); END;
CREATE TRIGGER namedPdfsChanged0 AFTER UPDATE OF scene, content ON elements BEGIN
         DELETE FROM namedPdfs WHERE source = 0 AND row = old.id;
         INSERT OR IGNORE INTO namedPdfs SELECT 0, new.id, value, new.scene FROM json_each(pdfsIn(new.content)); END;
CREATE TRIGGER namedPdfsGone0 AFTER DELETE ON elements BEGIN
         DELETE FROM namedPdfs WHERE source = 0 AND row = old.id; END;
CREATE TRIGGER namedPdfsNew1 AFTER INSERT ON pages BEGIN
         INSERT OR IGNORE INTO namedPdfs SELECT 1, new.id, value, new.scene FROM json_each(pdfsIn(new.document)); END;
CREATE TRIGGER namedPdfsChanged1 AFTER UPDATE OF scene, document ON pages BEGIN
         DELETE FROM namedPdfs WHERE source = 1 AND row = old.id;
         INSERT OR IGNORE INTO namedPdfs SELECT 1, new.id, value, new.scene FROM json_each(pdfsIn(new.document)); END;
CREATE TRIGGER namedPdfsGone1 AFTER DELETE ON pages BEGIN
         DELETE FROM namedPdfs WHERE source = 1 AND row = old.id; END;
CREATE INDEX uploadsOfPerson ON uploads (person, bytes);
CREATE INDEX agentKeysOfPerson ON agentKeys (person, made);
CREATE INDEX agentCallsOfKey ON agentCalls (agentKey, id);
CREATE INDEX agentBatchesOfKey ON agentBatches (agentKey, last);
CREATE INDEX agentBatchesOfScene ON agentBatches (scene, last);
CREATE INDEX agentChangesOfBatch ON agentChanges (batch, id);
CREATE INDEX fileUsesByFile ON fileUses (file);
CREATE TRIGGER "fileUsesINSERT_people" AFTER INSERT ON "people" BEGIN DELETE FROM fileUses WHERE place = 'people' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'people', new.rowid, value FROM json_each(filesIn(new."username", new."email", new."first", new."last", new."password", new."image", new."avatar", new."tours", new."language", new."looks")); END;
CREATE TRIGGER "fileUsesUPDATE_people" AFTER UPDATE ON "people" BEGIN DELETE FROM fileUses WHERE place = 'people' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'people', new.rowid, value FROM json_each(filesIn(new."username", new."email", new."first", new."last", new."password", new."image", new."avatar", new."tours", new."language", new."looks")); END;
CREATE TRIGGER "fileUsesDELETE_people" AFTER DELETE ON "people" BEGIN DELETE FROM fileUses WHERE place = 'people' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_keySecret" AFTER INSERT ON "keySecret" BEGIN DELETE FROM fileUses WHERE place = 'keySecret' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'keySecret', new.rowid, value FROM json_each(filesIn(new."secret")); END;
CREATE TRIGGER "fileUsesUPDATE_keySecret" AFTER UPDATE ON "keySecret" BEGIN DELETE FROM fileUses WHERE place = 'keySecret' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'keySecret', new.rowid, value FROM json_each(filesIn(new."secret")); END;
CREATE TRIGGER "fileUsesDELETE_keySecret" AFTER DELETE ON "keySecret" BEGIN DELETE FROM fileUses WHERE place = 'keySecret' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_friends" AFTER INSERT ON "friends" BEGIN DELETE FROM fileUses WHERE place = 'friends' AND row = new."person" || '/' || new."friend"; INSERT OR IGNORE INTO fileUses SELECT 'friends', new."person" || '/' || new."friend", value FROM json_each(filesIn(new."since")); END;
CREATE TRIGGER "fileUsesUPDATE_friends" AFTER UPDATE ON "friends" BEGIN DELETE FROM fileUses WHERE place = 'friends' AND row = old."person" || '/' || old."friend"; INSERT OR IGNORE INTO fileUses SELECT 'friends', new."person" || '/' || new."friend", value FROM json_each(filesIn(new."since")); END;
CREATE TRIGGER "fileUsesDELETE_friends" AFTER DELETE ON "friends" BEGIN DELETE FROM fileUses WHERE place = 'friends' AND row = old."person" || '/' || old."friend"; END;
CREATE TRIGGER "fileUsesINSERT_friendRequests" AFTER INSERT ON "friendRequests" BEGIN DELETE FROM fileUses WHERE place = 'friendRequests' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'friendRequests', new.rowid, value FROM json_each(filesIn(new."id", new."message", new."status", new."created", new."responded", new."expires")); END;
CREATE TRIGGER "fileUsesUPDATE_friendRequests" AFTER UPDATE ON "friendRequests" BEGIN DELETE FROM fileUses WHERE place = 'friendRequests' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'friendRequests', new.rowid, value FROM json_each(filesIn(new."id", new."message", new."status", new."created", new."responded", new."expires")); END;
CREATE TRIGGER "fileUsesDELETE_friendRequests" AFTER DELETE ON "friendRequests" BEGIN DELETE FROM fileUses WHERE place = 'friendRequests' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_presence" AFTER INSERT ON "presence" BEGIN DELETE FROM fileUses WHERE place = 'presence' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'presence', new.rowid, value FROM json_each(filesIn(new."seen")); END;
CREATE TRIGGER "fileUsesUPDATE_presence" AFTER UPDATE ON "presence" BEGIN DELETE FROM fileUses WHERE place = 'presence' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'presence', new.rowid, value FROM json_each(filesIn(new."seen")); END;
CREATE TRIGGER "fileUsesDELETE_presence" AFTER DELETE ON "presence" BEGIN DELETE FROM fileUses WHERE place = 'presence' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_categories" AFTER INSERT ON "categories" BEGIN DELETE FROM fileUses WHERE place = 'categories' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'categories', new.rowid, value FROM json_each(filesIn(new."name")); END;
CREATE TRIGGER "fileUsesUPDATE_categories" AFTER UPDATE ON "categories" BEGIN DELETE FROM fileUses WHERE place = 'categories' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'categories', new.rowid, value FROM json_each(filesIn(new."name")); END;
CREATE TRIGGER "fileUsesDELETE_categories" AFTER DELETE ON "categories" BEGIN DELETE FROM fileUses WHERE place = 'categories' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_spaces" AFTER INSERT ON "spaces" BEGIN DELETE FROM fileUses WHERE place = 'spaces' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'spaces', new.rowid, value FROM json_each(filesIn(new."type", new."title", new."description", new."category", new."tags", new."password", new."image", new."made")); END;
CREATE TRIGGER "fileUsesUPDATE_spaces" AFTER UPDATE ON "spaces" BEGIN DELETE FROM fileUses WHERE place = 'spaces' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'spaces', new.rowid, value FROM json_each(filesIn(new."type", new."title", new."description", new."category", new."tags", new."password", new."image", new."made")); END;
CREATE TRIGGER "fileUsesDELETE_spaces" AFTER DELETE ON "spaces" BEGIN DELETE FROM fileUses WHERE place = 'spaces' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_worlds" AFTER INSERT ON "worlds" BEGIN DELETE FROM fileUses WHERE place = 'worlds' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'worlds', new.rowid, value FROM json_each(filesIn(new."identifier", new."name", new."image")); END;
CREATE TRIGGER "fileUsesUPDATE_worlds" AFTER UPDATE ON "worlds" BEGIN DELETE FROM fileUses WHERE place = 'worlds' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'worlds', new.rowid, value FROM json_each(filesIn(new."identifier", new."name", new."image")); END;
CREATE TRIGGER "fileUsesDELETE_worlds" AFTER DELETE ON "worlds" BEGIN DELETE FROM fileUses WHERE place = 'worlds' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_scenes" AFTER INSERT ON "scenes" BEGIN DELETE FROM fileUses WHERE place = 'scenes' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'scenes', new.rowid, value FROM json_each(filesIn(new."title", new."description", new."kind", new."world", new."surroundings", new."visibility", new."password", new."image", new."approval")); END;
CREATE TRIGGER "fileUsesUPDATE_scenes" AFTER UPDATE ON "scenes" BEGIN DELETE FROM fileUses WHERE place = 'scenes' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'scenes', new.rowid, value FROM json_each(filesIn(new."title", new."description", new."kind", new."world", new."surroundings", new."visibility", new."password", new."image", new."approval")); END;
CREATE TRIGGER "fileUsesDELETE_scenes" AFTER DELETE ON "scenes" BEGIN DELETE FROM fileUses WHERE place = 'scenes' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_elements" AFTER INSERT ON "elements" BEGIN DELETE FROM fileUses WHERE place = 'elements' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'elements', new.rowid, value FROM json_each(filesIn(new."number", new."content")); END;
CREATE TRIGGER "fileUsesUPDATE_elements" AFTER UPDATE ON "elements" BEGIN DELETE FROM fileUses WHERE place = 'elements' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'elements', new.rowid, value FROM json_each(filesIn(new."number", new."content")); END;
CREATE TRIGGER "fileUsesDELETE_elements" AFTER DELETE ON "elements" BEGIN DELETE FROM fileUses WHERE place = 'elements' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_animations" AFTER INSERT ON "animations" BEGIN DELETE FROM fileUses WHERE place = 'animations' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'animations', new.rowid, value FROM json_each(filesIn(new."element", new."type", new."content")); END;
CREATE TRIGGER "fileUsesUPDATE_animations" AFTER UPDATE ON "animations" BEGIN DELETE FROM fileUses WHERE place = 'animations' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'animations', new.rowid, value FROM json_each(filesIn(new."element", new."type", new."content")); END;
CREATE TRIGGER "fileUsesDELETE_animations" AFTER DELETE ON "animations" BEGIN DELETE FROM fileUses WHERE place = 'animations' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_approvals" AFTER INSERT ON "approvals" BEGIN DELETE FROM fileUses WHERE place = 'approvals' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'approvals', new.rowid, value FROM json_each(filesIn(new."status", new."message", new."reason", new."made", new."decided")); END;
CREATE TRIGGER "fileUsesUPDATE_approvals" AFTER UPDATE ON "approvals" BEGIN DELETE FROM fileUses WHERE place = 'approvals' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'approvals', new.rowid, value FROM json_each(filesIn(new."status", new."message", new."reason", new."made", new."decided")); END;
CREATE TRIGGER "fileUsesDELETE_approvals" AFTER DELETE ON "approvals" BEGIN DELETE FROM fileUses WHERE place = 'approvals' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_sceneCodes" AFTER INSERT ON "sceneCodes" BEGIN DELETE FROM fileUses WHERE place = 'sceneCodes' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'sceneCodes', new.rowid, value FROM json_each(filesIn(new."code")); END;
CREATE TRIGGER "fileUsesUPDATE_sceneCodes" AFTER UPDATE ON "sceneCodes" BEGIN DELETE FROM fileUses WHERE place = 'sceneCodes' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'sceneCodes', new.rowid, value FROM json_each(filesIn(new."code")); END;
CREATE TRIGGER "fileUsesDELETE_sceneCodes" AFTER DELETE ON "sceneCodes" BEGIN DELETE FROM fileUses WHERE place = 'sceneCodes' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_invitations" AFTER INSERT ON "invitations" BEGIN DELETE FROM fileUses WHERE place = 'invitations' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'invitations', new.rowid, value FROM json_each(filesIn(new."id", new."room", new."mode", new."message", new."status", new."created", new."responded", new."expires")); END;
CREATE TRIGGER "fileUsesUPDATE_invitations" AFTER UPDATE ON "invitations" BEGIN DELETE FROM fileUses WHERE place = 'invitations' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'invitations', new.rowid, value FROM json_each(filesIn(new."id", new."room", new."mode", new."message", new."status", new."created", new."responded", new."expires")); END;
CREATE TRIGGER "fileUsesDELETE_invitations" AFTER DELETE ON "invitations" BEGIN DELETE FROM fileUses WHERE place = 'invitations' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_library" AFTER INSERT ON "library" BEGIN DELETE FROM fileUses WHERE place = 'library' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'library', new.rowid, value FROM json_each(filesIn(new."title", new."description", new."type", new."file", new."folder", new."image", new."meta", new."number")); END;
CREATE TRIGGER "fileUsesUPDATE_library" AFTER UPDATE ON "library" BEGIN DELETE FROM fileUses WHERE place = 'library' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'library', new.rowid, value FROM json_each(filesIn(new."title", new."description", new."type", new."file", new."folder", new."image", new."meta", new."number")); END;
CREATE TRIGGER "fileUsesDELETE_library" AFTER DELETE ON "library" BEGIN DELETE FROM fileUses WHERE place = 'library' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_documents" AFTER INSERT ON "documents" BEGIN DELETE FROM fileUses WHERE place = 'documents' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'documents', new.rowid, value FROM json_each(filesIn(new."kind", new."header", new."name", new."made")); END;
CREATE TRIGGER "fileUsesUPDATE_documents" AFTER UPDATE ON "documents" BEGIN DELETE FROM fileUses WHERE place = 'documents' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'documents', new.rowid, value FROM json_each(filesIn(new."kind", new."header", new."name", new."made")); END;
CREATE TRIGGER "fileUsesDELETE_documents" AFTER DELETE ON "documents" BEGIN DELETE FROM fileUses WHERE place = 'documents' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_documentVersions" AFTER INSERT ON "documentVersions" BEGIN DELETE FROM fileUses WHERE place = 'documentVersions' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'documentVersions', new.rowid, value FROM json_each(filesIn(new."content")); END;
CREATE TRIGGER "fileUsesUPDATE_documentVersions" AFTER UPDATE ON "documentVersions" BEGIN DELETE FROM fileUses WHERE place = 'documentVersions' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'documentVersions', new.rowid, value FROM json_each(filesIn(new."content")); END;
CREATE TRIGGER "fileUsesDELETE_documentVersions" AFTER DELETE ON "documentVersions" BEGIN DELETE FROM fileUses WHERE place = 'documentVersions' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_templates" AFTER INSERT ON "templates" BEGIN DELETE FROM fileUses WHERE place = 'templates' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'templates', new.rowid, value FROM json_each(filesIn(new."name", new."line", new."url")); END;
CREATE TRIGGER "fileUsesUPDATE_templates" AFTER UPDATE ON "templates" BEGIN DELETE FROM fileUses WHERE place = 'templates' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'templates', new.rowid, value FROM json_each(filesIn(new."name", new."line", new."url")); END;
CREATE TRIGGER "fileUsesDELETE_templates" AFTER DELETE ON "templates" BEGIN DELETE FROM fileUses WHERE place = 'templates' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_catalogueCategories" AFTER INSERT ON "catalogueCategories" BEGIN DELETE FROM fileUses WHERE place = 'catalogueCategories' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'catalogueCategories', new.rowid, value FROM json_each(filesIn(new."type", new."name", new."image")); END;
CREATE TRIGGER "fileUsesUPDATE_catalogueCategories" AFTER UPDATE ON "catalogueCategories" BEGIN DELETE FROM fileUses WHERE place = 'catalogueCategories' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'catalogueCategories', new.rowid, value FROM json_each(filesIn(new."type", new."name", new."image")); END;
CREATE TRIGGER "fileUsesDELETE_catalogueCategories" AFTER DELETE ON "catalogueCategories" BEGIN DELETE FROM fileUses WHERE place = 'catalogueCategories' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_catalogue" AFTER INSERT ON "catalogue" BEGIN DELETE FROM fileUses WHERE place = 'catalogue' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'catalogue', new.rowid, value FROM json_each(filesIn(new."name", new."description", new."file", new."image", new."license")); END;
CREATE TRIGGER "fileUsesUPDATE_catalogue" AFTER UPDATE ON "catalogue" BEGIN DELETE FROM fileUses WHERE place = 'catalogue' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'catalogue', new.rowid, value FROM json_each(filesIn(new."name", new."description", new."file", new."image", new."license")); END;
CREATE TRIGGER "fileUsesDELETE_catalogue" AFTER DELETE ON "catalogue" BEGIN DELETE FROM fileUses WHERE place = 'catalogue' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_pages" AFTER INSERT ON "pages" BEGIN DELETE FROM fileUses WHERE place = 'pages' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'pages', new.rowid, value FROM json_each(filesIn(new."page", new."name", new."made", new."changed", new."document")); END;
CREATE TRIGGER "fileUsesUPDATE_pages" AFTER UPDATE ON "pages" BEGIN DELETE FROM fileUses WHERE place = 'pages' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'pages', new.rowid, value FROM json_each(filesIn(new."page", new."name", new."made", new."changed", new."document")); END;
CREATE TRIGGER "fileUsesDELETE_pages" AFTER DELETE ON "pages" BEGIN DELETE FROM fileUses WHERE place = 'pages' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_olderLists" AFTER INSERT ON "olderLists" BEGIN DELETE FROM fileUses WHERE place = 'olderLists' AND row = new."scene" || '/' || new."name"; INSERT OR IGNORE INTO fileUses SELECT 'olderLists', new."scene" || '/' || new."name", value FROM json_each(filesIn(new."name", new."content")); END;
CREATE TRIGGER "fileUsesUPDATE_olderLists" AFTER UPDATE ON "olderLists" BEGIN DELETE FROM fileUses WHERE place = 'olderLists' AND row = old."scene" || '/' || old."name"; INSERT OR IGNORE INTO fileUses SELECT 'olderLists', new."scene" || '/' || new."name", value FROM json_each(filesIn(new."name", new."content")); END;
CREATE TRIGGER "fileUsesDELETE_olderLists" AFTER DELETE ON "olderLists" BEGIN DELETE FROM fileUses WHERE place = 'olderLists' AND row = old."scene" || '/' || old."name"; END;
CREATE TRIGGER "fileUsesINSERT_sessions" AFTER INSERT ON "sessions" BEGIN DELETE FROM fileUses WHERE place = 'sessions' AND row = new."id"; INSERT OR IGNORE INTO fileUses SELECT 'sessions', new."id", value FROM json_each(filesIn(new."id", new."room", new."began", new."ended", new."heard", new."setup")); END;
CREATE TRIGGER "fileUsesUPDATE_sessions" AFTER UPDATE ON "sessions" BEGIN DELETE FROM fileUses WHERE place = 'sessions' AND row = old."id"; INSERT OR IGNORE INTO fileUses SELECT 'sessions', new."id", value FROM json_each(filesIn(new."id", new."room", new."began", new."ended", new."heard", new."setup")); END;
CREATE TRIGGER "fileUsesDELETE_sessions" AFTER DELETE ON "sessions" BEGIN DELETE FROM fileUses WHERE place = 'sessions' AND row = old."id"; END;
CREATE TRIGGER "fileUsesINSERT_sessionEvents" AFTER INSERT ON "sessionEvents" BEGIN DELETE FROM fileUses WHERE place = 'sessionEvents' AND row = new."session" || '/' || new."id"; INSERT OR IGNORE INTO fileUses SELECT 'sessionEvents', new."session" || '/' || new."id", value FROM json_each(filesIn(new."session", new."id", new."content")); END;
CREATE TRIGGER "fileUsesUPDATE_sessionEvents" AFTER UPDATE ON "sessionEvents" BEGIN DELETE FROM fileUses WHERE place = 'sessionEvents' AND row = old."session" || '/' || old."id"; INSERT OR IGNORE INTO fileUses SELECT 'sessionEvents', new."session" || '/' || new."id", value FROM json_each(filesIn(new."session", new."id", new."content")); END;
CREATE TRIGGER "fileUsesDELETE_sessionEvents" AFTER DELETE ON "sessionEvents" BEGIN DELETE FROM fileUses WHERE place = 'sessionEvents' AND row = old."session" || '/' || old."id"; END;
CREATE TRIGGER "fileUsesINSERT_sessionPlayers" AFTER INSERT ON "sessionPlayers" BEGIN DELETE FROM fileUses WHERE place = 'sessionPlayers' AND row = new."session" || '/' || new."person"; INSERT OR IGNORE INTO fileUses SELECT 'sessionPlayers', new."session" || '/' || new."person", value FROM json_each(filesIn(new."session", new."state", new."held")); END;
CREATE TRIGGER "fileUsesUPDATE_sessionPlayers" AFTER UPDATE ON "sessionPlayers" BEGIN DELETE FROM fileUses WHERE place = 'sessionPlayers' AND row = old."session" || '/' || old."person"; INSERT OR IGNORE INTO fileUses SELECT 'sessionPlayers', new."session" || '/' || new."person", value FROM json_each(filesIn(new."session", new."state", new."held")); END;
CREATE TRIGGER "fileUsesDELETE_sessionPlayers" AFTER DELETE ON "sessionPlayers" BEGIN DELETE FROM fileUses WHERE place = 'sessionPlayers' AND row = old."session" || '/' || old."person"; END;
CREATE TRIGGER "fileUsesINSERT_sessionAnswered" AFTER INSERT ON "sessionAnswered" BEGIN DELETE FROM fileUses WHERE place = 'sessionAnswered' AND row = new."session" || '/' || new."person" || '/' || new."document" || '/' || new."run" || '/' || new."question"; INSERT OR IGNORE INTO fileUses SELECT 'sessionAnswered', new."session" || '/' || new."person" || '/' || new."document" || '/' || new."run" || '/' || new."question", value FROM json_each(filesIn(new."session", new."document", new."run", new."question")); END;
CREATE TRIGGER "fileUsesUPDATE_sessionAnswered" AFTER UPDATE ON "sessionAnswered" BEGIN DELETE FROM fileUses WHERE place = 'sessionAnswered' AND row = old."session" || '/' || old."person" || '/' || old."document" || '/' || old."run" || '/' || old."question"; INSERT OR IGNORE INTO fileUses SELECT 'sessionAnswered', new."session" || '/' || new."person" || '/' || new."document" || '/' || new."run" || '/' || new."question", value FROM json_each(filesIn(new."session", new."document", new."run", new."question")); END;
CREATE TRIGGER "fileUsesDELETE_sessionAnswered" AFTER DELETE ON "sessionAnswered" BEGIN DELETE FROM fileUses WHERE place = 'sessionAnswered' AND row = old."session" || '/' || old."person" || '/' || old."document" || '/' || old."run" || '/' || old."question"; END;
CREATE TRIGGER "fileUsesINSERT_sessionTeams" AFTER INSERT ON "sessionTeams" BEGIN DELETE FROM fileUses WHERE place = 'sessionTeams' AND row = new."session" || '/' || new."person"; INSERT OR IGNORE INTO fileUses SELECT 'sessionTeams', new."session" || '/' || new."person", value FROM json_each(filesIn(new."session", new."team")); END;
CREATE TRIGGER "fileUsesUPDATE_sessionTeams" AFTER UPDATE ON "sessionTeams" BEGIN DELETE FROM fileUses WHERE place = 'sessionTeams' AND row = old."session" || '/' || old."person"; INSERT OR IGNORE INTO fileUses SELECT 'sessionTeams', new."session" || '/' || new."person", value FROM json_each(filesIn(new."session", new."team")); END;
CREATE TRIGGER "fileUsesDELETE_sessionTeams" AFTER DELETE ON "sessionTeams" BEGIN DELETE FROM fileUses WHERE place = 'sessionTeams' AND row = old."session" || '/' || old."person"; END;
CREATE TRIGGER "fileUsesINSERT_sessionTeamsEver" AFTER INSERT ON "sessionTeamsEver" BEGIN DELETE FROM fileUses WHERE place = 'sessionTeamsEver' AND row = new."session" || '/' || new."person" || '/' || new."team"; INSERT OR IGNORE INTO fileUses SELECT 'sessionTeamsEver', new."session" || '/' || new."person" || '/' || new."team", value FROM json_each(filesIn(new."session", new."team")); END;
CREATE TRIGGER "fileUsesUPDATE_sessionTeamsEver" AFTER UPDATE ON "sessionTeamsEver" BEGIN DELETE FROM fileUses WHERE place = 'sessionTeamsEver' AND row = old."session" || '/' || old."person" || '/' || old."team"; INSERT OR IGNORE INTO fileUses SELECT 'sessionTeamsEver', new."session" || '/' || new."person" || '/' || new."team", value FROM json_each(filesIn(new."session", new."team")); END;
CREATE TRIGGER "fileUsesDELETE_sessionTeamsEver" AFTER DELETE ON "sessionTeamsEver" BEGIN DELETE FROM fileUses WHERE place = 'sessionTeamsEver' AND row = old."session" || '/' || old."person" || '/' || old."team"; END;
CREATE TRIGGER "fileUsesINSERT_sessionLaunches" AFTER INSERT ON "sessionLaunches" BEGIN DELETE FROM fileUses WHERE place = 'sessionLaunches' AND row = new."session" || '/' || new."document"; INSERT OR IGNORE INTO fileUses SELECT 'sessionLaunches', new."session" || '/' || new."document", value FROM json_each(filesIn(new."session", new."document")); END;
CREATE TRIGGER "fileUsesUPDATE_sessionLaunches" AFTER UPDATE ON "sessionLaunches" BEGIN DELETE FROM fileUses WHERE place = 'sessionLaunches' AND row = old."session" || '/' || old."document"; INSERT OR IGNORE INTO fileUses SELECT 'sessionLaunches', new."session" || '/' || new."document", value FROM json_each(filesIn(new."session", new."document")); END;
CREATE TRIGGER "fileUsesDELETE_sessionLaunches" AFTER DELETE ON "sessionLaunches" BEGIN DELETE FROM fileUses WHERE place = 'sessionLaunches' AND row = old."session" || '/' || old."document"; END;
CREATE TRIGGER "fileUsesINSERT_notebooks" AFTER INSERT ON "notebooks" BEGIN DELETE FROM fileUses WHERE place = 'notebooks' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'notebooks', new.rowid, value FROM json_each(filesIn(new."session", new."owner", new."content")); END;
CREATE TRIGGER "fileUsesUPDATE_notebooks" AFTER UPDATE ON "notebooks" BEGIN DELETE FROM fileUses WHERE place = 'notebooks' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'notebooks', new.rowid, value FROM json_each(filesIn(new."session", new."owner", new."content")); END;
CREATE TRIGGER "fileUsesDELETE_notebooks" AFTER DELETE ON "notebooks" BEGIN DELETE FROM fileUses WHERE place = 'notebooks' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_keptNotebooks" AFTER INSERT ON "keptNotebooks" BEGIN DELETE FROM fileUses WHERE place = 'keptNotebooks' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'keptNotebooks', new.rowid, value FROM json_each(filesIn(new."content")); END;
CREATE TRIGGER "fileUsesUPDATE_keptNotebooks" AFTER UPDATE ON "keptNotebooks" BEGIN DELETE FROM fileUses WHERE place = 'keptNotebooks' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'keptNotebooks', new.rowid, value FROM json_each(filesIn(new."content")); END;
CREATE TRIGGER "fileUsesDELETE_keptNotebooks" AFTER DELETE ON "keptNotebooks" BEGIN DELETE FROM fileUses WHERE place = 'keptNotebooks' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_notebookPhotos" AFTER INSERT ON "notebookPhotos" BEGIN DELETE FROM fileUses WHERE place = 'notebookPhotos' AND row = new."id"; INSERT OR IGNORE INTO fileUses SELECT 'notebookPhotos', new."id", value FROM json_each(filesIn(new."id", new."session", new."owner", new."link")); END;
CREATE TRIGGER "fileUsesUPDATE_notebookPhotos" AFTER UPDATE ON "notebookPhotos" BEGIN DELETE FROM fileUses WHERE place = 'notebookPhotos' AND row = old."id"; INSERT OR IGNORE INTO fileUses SELECT 'notebookPhotos', new."id", value FROM json_each(filesIn(new."id", new."session", new."owner", new."link")); END;
CREATE TRIGGER "fileUsesDELETE_notebookPhotos" AFTER DELETE ON "notebookPhotos" BEGIN DELETE FROM fileUses WHERE place = 'notebookPhotos' AND row = old."id"; END;
CREATE TRIGGER "fileUsesINSERT_readings" AFTER INSERT ON "readings" BEGIN DELETE FROM fileUses WHERE place = 'readings' AND row = new."session" || '/' || new."person"; INSERT OR IGNORE INTO fileUses SELECT 'readings', new."session" || '/' || new."person", value FROM json_each(filesIn(new."session", new."content")); END;
CREATE TRIGGER "fileUsesUPDATE_readings" AFTER UPDATE ON "readings" BEGIN DELETE FROM fileUses WHERE place = 'readings' AND row = old."session" || '/' || old."person"; INSERT OR IGNORE INTO fileUses SELECT 'readings', new."session" || '/' || new."person", value FROM json_each(filesIn(new."session", new."content")); END;
CREATE TRIGGER "fileUsesDELETE_readings" AFTER DELETE ON "readings" BEGIN DELETE FROM fileUses WHERE place = 'readings' AND row = old."session" || '/' || old."person"; END;
CREATE TRIGGER "fileUsesINSERT_labStates" AFTER INSERT ON "labStates" BEGIN DELETE FROM fileUses WHERE place = 'labStates' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'labStates', new.rowid, value FROM json_each(filesIn(new."state")); END;
CREATE TRIGGER "fileUsesUPDATE_labStates" AFTER UPDATE ON "labStates" BEGIN DELETE FROM fileUses WHERE place = 'labStates' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'labStates', new.rowid, value FROM json_each(filesIn(new."state")); END;
CREATE TRIGGER "fileUsesDELETE_labStates" AFTER DELETE ON "labStates" BEGIN DELETE FROM fileUses WHERE place = 'labStates' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_labSnapshots" AFTER INSERT ON "labSnapshots" BEGIN DELETE FROM fileUses WHERE place = 'labSnapshots' AND row = new."id"; INSERT OR IGNORE INTO fileUses SELECT 'labSnapshots', new."id", value FROM json_each(filesIn(new."id", new."name", new."state")); END;
CREATE TRIGGER "fileUsesUPDATE_labSnapshots" AFTER UPDATE ON "labSnapshots" BEGIN DELETE FROM fileUses WHERE place = 'labSnapshots' AND row = old."id"; INSERT OR IGNORE INTO fileUses SELECT 'labSnapshots', new."id", value FROM json_each(filesIn(new."id", new."name", new."state")); END;
CREATE TRIGGER "fileUsesDELETE_labSnapshots" AFTER DELETE ON "labSnapshots" BEGIN DELETE FROM fileUses WHERE place = 'labSnapshots' AND row = old."id"; END;
CREATE TRIGGER "fileUsesINSERT_shownDocuments" AFTER INSERT ON "shownDocuments" BEGIN DELETE FROM fileUses WHERE place = 'shownDocuments' AND row = new."document" || '/' || new."place"; INSERT OR IGNORE INTO fileUses SELECT 'shownDocuments', new."document" || '/' || new."place", value FROM json_each(filesIn(new."place")); END;
CREATE TRIGGER "fileUsesUPDATE_shownDocuments" AFTER UPDATE ON "shownDocuments" BEGIN DELETE FROM fileUses WHERE place = 'shownDocuments' AND row = old."document" || '/' || old."place"; INSERT OR IGNORE INTO fileUses SELECT 'shownDocuments', new."document" || '/' || new."place", value FROM json_each(filesIn(new."place")); END;
CREATE TRIGGER "fileUsesDELETE_shownDocuments" AFTER DELETE ON "shownDocuments" BEGIN DELETE FROM fileUses WHERE place = 'shownDocuments' AND row = old."document" || '/' || old."place"; END;
CREATE TRIGGER "fileUsesINSERT_agentKeys" AFTER INSERT ON "agentKeys" BEGIN DELETE FROM fileUses WHERE place = 'agentKeys' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'agentKeys', new.rowid, value FROM json_each(filesIn(new."id", new."name", new."hint", new."hash")); END;
CREATE TRIGGER "fileUsesUPDATE_agentKeys" AFTER UPDATE ON "agentKeys" BEGIN DELETE FROM fileUses WHERE place = 'agentKeys' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'agentKeys', new.rowid, value FROM json_each(filesIn(new."id", new."name", new."hint", new."hash")); END;
CREATE TRIGGER "fileUsesDELETE_agentKeys" AFTER DELETE ON "agentKeys" BEGIN DELETE FROM fileUses WHERE place = 'agentKeys' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_agentCalls" AFTER INSERT ON "agentCalls" BEGIN DELETE FROM fileUses WHERE place = 'agentCalls' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'agentCalls', new.rowid, value FROM json_each(filesIn(new."agentKey", new."tool", new."scene")); END;
CREATE TRIGGER "fileUsesUPDATE_agentCalls" AFTER UPDATE ON "agentCalls" BEGIN DELETE FROM fileUses WHERE place = 'agentCalls' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'agentCalls', new.rowid, value FROM json_each(filesIn(new."agentKey", new."tool", new."scene")); END;
CREATE TRIGGER "fileUsesDELETE_agentCalls" AFTER DELETE ON "agentCalls" BEGIN DELETE FROM fileUses WHERE place = 'agentCalls' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_agentBatches" AFTER INSERT ON "agentBatches" BEGIN DELETE FROM fileUses WHERE place = 'agentBatches' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'agentBatches', new.rowid, value FROM json_each(filesIn(new."id", new."agentKey", new."label")); END;
CREATE TRIGGER "fileUsesUPDATE_agentBatches" AFTER UPDATE ON "agentBatches" BEGIN DELETE FROM fileUses WHERE place = 'agentBatches' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'agentBatches', new.rowid, value FROM json_each(filesIn(new."id", new."agentKey", new."label")); END;
CREATE TRIGGER "fileUsesDELETE_agentBatches" AFTER DELETE ON "agentBatches" BEGIN DELETE FROM fileUses WHERE place = 'agentBatches' AND row = old.rowid; END;
CREATE TRIGGER "fileUsesINSERT_agentChanges" AFTER INSERT ON "agentChanges" BEGIN DELETE FROM fileUses WHERE place = 'agentChanges' AND row = new.rowid; INSERT OR IGNORE INTO fileUses SELECT 'agentChanges', new.rowid, value FROM json_each(filesIn(new."batch", new."what", new."before", new."after", new."more")); END;
CREATE TRIGGER "fileUsesUPDATE_agentChanges" AFTER UPDATE ON "agentChanges" BEGIN DELETE FROM fileUses WHERE place = 'agentChanges' AND row = old.rowid; INSERT OR IGNORE INTO fileUses SELECT 'agentChanges', new.rowid, value FROM json_each(filesIn(new."batch", new."what", new."before", new."after", new."more")); END;
CREATE TRIGGER "fileUsesDELETE_agentChanges" AFTER DELETE ON "agentChanges" BEGIN DELETE FROM fileUses WHERE place = 'agentChanges' AND row = old.rowid; END;
COMMIT;
