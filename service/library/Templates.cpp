/*
 * Offers saved scenes to everybody through a table whose rows share their ids with the library. An
 * administrator puts a library entry there with a name and a line, listing joins both tables, and
 * withdrawing deletes the row but leaves the library entry as it is. AddTemplates sets up the
 * table and the routes that lead here.
 */
#include "base/Text.h"
#include "service/library/Library.h"
#include "service/routing/Backend.h"

namespace {

// Saved scenes lie in their makers' libraries; these are the ones that everybody may use.
constexpr const char* TemplateTables[] = {
    R"(CREATE TABLE templates (
         id INTEGER PRIMARY KEY, name TEXT NOT NULL, line TEXT NOT NULL, url TEXT NOT NULL);)"};

void NeedMine(Call& call, Database& database, int64_t id) {
  // The last placeholder is the administrator's flag: if it is set, the owner no longer matters,
  // but the entry must still exist. Somebody else's entry and a missing one get the same 404, so
  // the answer doesn't tell them apart.
  if (!database.Ask("SELECT 1 FROM library WHERE id = ? AND (owner = ? OR ?)", id, call.person.id, call.person.admin)
           .Next()) {
    throw Refusal{404, "not_found", "This template is not in your library."};
  }
}

HttpResponse Publish(Call& call, Database& database) {
  if (!call.person.admin) throw Refusal{403, "forbidden", "Only administrators give templates to everybody."};
  const int64_t id = WholeOf(call.body, "id");
  NeedMine(call, database, id);
  const std::string name = Text::Trim(TextOf(call.body, "name"));
  // Trimming comes first, so a name of nothing but blanks is refused too.
  if (name.empty()) throw Refusal{400, "title_required", "The template needs a name."};
  // Its own file, whatever link was sent: everybody loads what stands here.
  database.Run("REPLACE INTO templates SELECT id, ?, ?, file FROM library WHERE id = ?", name,
               TextOf(call.body, "line"), id);
  return Reply::Done();
}

HttpResponse ListTemplates(Call&, Database& database) {
  Json templates = Json::array();
  // The join leaves out templates whose library entry is gone. The order is that of the library's
  // ids, not of publishing.
  Rows rows = database.Ask(
      "SELECT templates.id, name, line, url FROM templates JOIN library ON library.id = templates.id"
      " ORDER BY templates.id DESC");
  while (rows.Next()) {
    templates.push_back(
        {{"id", rows.Number(0)}, {"name", rows.Text(1)}, {"line", rows.Text(2)}, {"url", rows.Text(3)}});
  }
  return Reply::Data(std::move(templates));
}

HttpResponse Withdraw(Call& call, Database& database) {
  // Owners may withdraw their own scenes without being administrators. Withdrawing what isn't
  // published deletes nothing and still succeeds.
  NeedMine(call, database, call.Number(0));
  database.Run("DELETE FROM templates WHERE id = ?", call.Number(0));
  return Reply::Done();
}

}  // namespace

void AddTemplates(Backend& backend) {
  backend.storage.Keep("templates", TemplateTables);
  backend.routes.Writes("POST /Templates/save", Publish);
  backend.routes.Reads("GET /Templates/list", ListTemplates);
  backend.routes.Writes("POST /Templates/delete/{}", Withdraw);
}
