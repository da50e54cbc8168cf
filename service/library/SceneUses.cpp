#include "service/library/Library.h"
#include "service/routing/Backend.h"

namespace {

// Triggers keep in `uses` which documents a scene names in its things, its settings and its scripts. So no program has
// to report it, and none can forget to. (What an INSERT does about conflicts holds within its triggers too: nothing
// here may rely on its own OR IGNORE.)
std::string Watch(const std::string& table, const std::string& text) {
  const std::string forget = " DELETE FROM sceneUses WHERE place = '" + table + "' AND row = old.id;",
                    note = " INSERT INTO sceneUses SELECT '" + table +
                           "', new.id, new.scene, kind || ':' || name FROM json_each(documentsIn(new." + text +
                           ")) JOIN documents ON name = value;",
                    on = "_" + table + " AFTER ";
  return "CREATE TRIGGER sceneUsesAdd" + on + "INSERT ON " + table + " BEGIN" + note + " END;" +
         "CREATE TRIGGER sceneUsesChange" + on + "UPDATE ON " + table + " WHEN new." + text + " <> old." + text +
         " OR new.scene <> old.scene BEGIN" + forget + note + " END;" +  //
         "CREATE TRIGGER sceneUsesForget" + on + "DELETE ON " + table + " BEGIN" + forget + " END;" +
         "INSERT INTO sceneUses SELECT '" + table + "', was.id, scene, documents.kind || ':' ||" +
         " documents.name FROM " + table + " AS was, json_each(documentsIn(was." + text +
         ")) JOIN documents ON documents.name = value;";
}

// Earlier reports of programs are kept for documents with plain numbers as names: texts can't be searched for these.
const std::string Tables =
    R"(CREATE TABLE sceneUses (
         place TEXT NOT NULL, row INTEGER NOT NULL, scene INTEGER NOT NULL, reference TEXT NOT NULL,
         PRIMARY KEY (place, row, reference)) WITHOUT ROWID;
       CREATE INDEX sceneUsesOfScene ON sceneUses (scene, reference);
       DELETE FROM uses WHERE user LIKE 'scene:%' AND reference NOT GLOB '*:[0-9]*';
       CREATE TRIGGER sceneUsesBegin AFTER INSERT ON sceneUses
         WHEN NOT EXISTS (SELECT 1 FROM uses WHERE user = 'scene:' || new.scene AND reference = new.reference) BEGIN
         INSERT INTO uses VALUES ('scene:' || new.scene, new.reference); END;
       CREATE TRIGGER sceneUsesEnd AFTER DELETE ON sceneUses
         WHEN NOT EXISTS (SELECT 1 FROM sceneUses WHERE scene = old.scene AND reference = old.reference) BEGIN
         DELETE FROM uses WHERE user = 'scene:' || old.scene AND reference = old.reference; END;)" +
    Watch("elements", "content") + Watch("pages", "document");

// What didn't change is no longer written.
constexpr char Quicker[] =
    "DROP TRIGGER sceneUsesChange_elements; DROP TRIGGER sceneUsesChange_pages;"
    "CREATE TRIGGER sceneUsesChange_elements AFTER UPDATE OF scene, content ON elements BEGIN"
    " DELETE FROM sceneUses WHERE place = 'elements' AND row = old.id;"
    " INSERT INTO sceneUses SELECT 'elements', new.id, new.scene, kind || ':' || name"
    " FROM json_each(documentsIn(new.content)) JOIN documents ON name = value; END;"
    "CREATE TRIGGER sceneUsesChange_pages AFTER UPDATE OF scene, document ON pages BEGIN"
    " DELETE FROM sceneUses WHERE place = 'pages' AND row = old.id;"
    " INSERT INTO sceneUses SELECT 'pages', new.id, new.scene, kind || ':' || name"
    " FROM json_each(documentsIn(new.document)) JOIN documents ON name = value; END;";

}  // namespace

void AddSceneUses(Backend& backend) {
  const char* const steps[] = {Tables.c_str(), Quicker};
  backend.storage.Keep("sceneUses", steps);
}
