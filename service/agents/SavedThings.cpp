#include "service/agents/SavedThings.h"

#include <ranges>
#include <set>

#include "base/Random.h"
#include "service/agents/FieldUndo.h"
#include "service/agents/ThingRecord.h"
#include "service/spaces/Rights.h"
#include "service/spaces/ShownDocuments.h"
#include "service/storage/DocumentNames.h"

namespace {

using AgentBatches::Change;
using AgentBatches::Kind;

constexpr const char* NotHere = "Not saved in this scene: somebody has placed it and not saved yet, or it is gone.";

struct Saved {
  int64_t id = 0;
  std::string number;
  ThingRecord record;
  std::string text;  // the record as it is saved
};

std::optional<Saved> Find(Database& database, int64_t scene, const std::string& number) {
  if (number.empty()) return std::nullopt;
  Rows rows = database.Ask(
      "SELECT id, kind, content FROM elements WHERE scene = ? AND kind IN (0, 1, 2, 3, 4, 5) AND number = ? AND number "
      "<> ''",
      scene, number);
  if (!rows.Next()) return std::nullopt;
  Saved found{rows.Number(0), number, {rows.Number(1)}, std::string(rows.Text(2))};
  found.record.content = ReadJson(found.text).OrDefault();
  return found;
}

std::string NewNumber(Database& database, int64_t scene) {
  std::string number;
  do number = std::to_string(Random::Shared().Whole(10'000'000, 99'999'999));
  while (Find(database, scene, number));
  return number;
}

// Does it for each, and notes for which it couldn't be done.
template <class Work>
void ForEach(const Json& list, SavedThings::Outcome& outcome, Work work) {
  for (const Json& one : list) {
    const std::string id = one.is_object() ? TextOf(one, "id") : AsText(one).value_or("");
    try {
      work(one, id);
    } catch (const Refusal& refusal) {
      outcome.refused.push_back({{"id", id}, {"why", refusal.error}});
    }
  }
}

void CheckParent(Database& database, int64_t scene, const std::string& number, std::string parent) {
  std::set<std::string> above{number};
  while (!parent.empty()) {
    const std::optional<Saved> found = Find(database, scene, parent);
    if (!found) throw Refusal{400, "refused", "The thing under which it shall hang is not saved in this scene."};
    if (!above.insert(parent).second) throw Refusal{400, "refused", "It can't hang under itself."};
    // Programs save what hangs under nothing as its own parent.
    const std::string next = TextOf(found->record.content, "parent");
    parent = next == parent ? "" : next;
  }
}

void NoteShown(Call& call, Database& database, int64_t scene, const std::string& text) {
  const std::string place = "scene:" + std::to_string(scene);
  ShownDocuments::Note(database, place, ShownDocuments::ToNote(call, place, PdfsIn(text)));
}

// Its own animations; a null where it has none.
Json AnimationOf(Database& database, int64_t scene, const std::string& number) {
  Rows rows = database.Ask("SELECT type, content FROM animations WHERE scene = ? AND element = ?", scene, number);
  return rows.Next() ? Json{{"type", rows.Text(0)}, {"content", rows.Text(1)}} : Json();
}

std::vector<std::string> HangingUnder(Database& database, int64_t scene, const std::string& number) {
  std::vector<std::string> numbers;
  Rows rows = database.Ask(
      "SELECT number FROM elements WHERE scene = ? AND content ->> 'parent' = ? AND content ->> 'parent' <> ''"
      " AND number <> '' AND number <> content ->> 'parent'",
      scene, number);
  while (rows.Next()) numbers.emplace_back(rows.Text(0));
  return numbers;
}

void Drop(Database& database, int64_t scene, const Saved& thing) {
  database.Run("DELETE FROM elements WHERE id = ?", thing.id);
  database.Run("DELETE FROM animations WHERE scene = ? AND element = ?", scene, thing.number);
}

// With all that hangs under it, which is told first. Groups may be deep, or hang under themselves.
void RemoveWhole(Database& database, int64_t scene, const std::string& number, SavedThings::Outcome& outcome) {
  std::vector<Change> removed;
  Json numbers = Json::array();
  {
    Rows rows = database.Ask(
        "WITH RECURSIVE whole (number) AS (SELECT ?2 UNION SELECT elements.number FROM whole CROSS JOIN elements"
        " ON scene = ?1 AND content ->> 'parent' = whole.number AND content ->> 'parent' <> ''"
        " AND elements.number <> '')"
        " SELECT id, kind, whole.number, elements.content, type, animations.content FROM whole"
        " CROSS JOIN elements ON elements.scene = ?1 AND kind IN (0, 1, 2, 3, 4, 5) AND elements.number = whole.number"
        " AND elements.number <> '' LEFT JOIN animations ON animations.scene = ?1 AND element = whole.number",
        scene, number);
    while (rows.Next()) {
      const Json animation = rows.Empty(4) ? Json() : Json{{"type", rows.Text(4)}, {"content", rows.Text(5)}};
      removed.push_back({Kind::Thing, std::string(rows.Text(2)), std::string(rows.Text(3)), "",
                         WriteJson({{"id", rows.Number(0)}, {"sort", rows.Number(1)}, {"animation", animation}})});
      numbers.push_back(rows.Text(2));
    }
  }
  const std::string all = WriteJson(numbers);
  database.Run(
      "DELETE FROM elements WHERE scene = ? AND kind IN (0, 1, 2, 3, 4, 5) AND number <> ''"
      " AND number IN (SELECT value FROM json_each(?))",
      scene, all);
  database.Run("DELETE FROM animations WHERE scene = ? AND element IN (SELECT value FROM json_each(?))", scene, all);
  for (Change& change : std::views::reverse(removed)) {
    outcome.ops.push_back({{"op", "remove"}, {"id", change.what}});
    outcome.changes.push_back(std::move(change));
  }
}

}  // namespace

SavedThings::Outcome SavedThings::Spawn(Call& call, Database& database, int64_t scene, const Json& things) {
  Outcome outcome;
  ForEach(things, outcome, [&](const Json& wanted, const std::string&) {
    ThingRecord made = ThingRecord::Make(call, database, scene, wanted);
    const std::string number = NewNumber(database, scene);
    CheckParent(database, scene, number, TextOf(made.content, "parent"));
    made.content["randomNumber"] = number;
    const std::string text = WriteJson(made.content);
    NoteShown(call, database, scene, text);
    const int64_t id = database.Add("INSERT INTO elements (scene, kind, number, content) VALUES (?, ?, ?, ?)", scene,
                                    made.sort, number, text);
    outcome.changes.push_back({Kind::Thing, number, "", text});
    made.content["Id"] = std::to_string(id);
    outcome.ops.push_back({{"op", "spawn"},
                           {"id", number},
                           {"type", ThingRecord::Types[made.sort]},
                           {"kind", made.Kind()},
                           {"data", made.content},
                           {"link", made.Link()},
                           {"name", made.Name()}});
    outcome.done.push_back(number);
  });
  return outcome;
}

SavedThings::Outcome SavedThings::Update(Call& call, Database& database, int64_t scene, const Json& things) {
  Outcome outcome;
  ForEach(things, outcome, [&](const Json& wanted, const std::string& id) {
    std::optional<Saved> thing = Find(database, scene, id);
    if (!thing) throw Refusal{404, "not_found", NotHere};
    Json told = thing->record.Change(wanted);
    if (told.empty()) throw Refusal{400, "refused", "There is nothing to change in what was said of it."};
    if (told.contains("parent")) CheckParent(database, scene, id, TextOf(told, "parent"));
    const std::string text = WriteJson(thing->record.content);
    NoteShown(call, database, scene, text);
    database.Run("UPDATE elements SET content = ? WHERE id = ?", text, thing->id);
    outcome.changes.push_back({Kind::Thing, id, thing->text, text});
    Json op{{"op", "update"}, {"id", id}};
    op.update(told);
    outcome.ops.push_back(std::move(op));
    outcome.done.push_back(id);
  });
  return outcome;
}

SavedThings::Outcome SavedThings::Remove(Database& database, int64_t scene, const Json& ids) {
  Outcome outcome;
  ForEach(ids, outcome, [&](const Json&, const std::string& id) {
    // It may have gone with what it hung under, in this very call.
    const bool isGone = std::ranges::find(outcome.changes, id, &Change::what) != outcome.changes.end();
    if (!isGone && !Find(database, scene, id)) throw Refusal{404, "not_found", NotHere};
    RemoveWhole(database, scene, id, outcome);
    outcome.done.push_back(id);
  });
  return outcome;
}

Json SavedThings::List(Database& database, int64_t scene, const Json& ids, int64_t from) {
  constexpr size_t Most = 100;
  Json things = Json::array();
  const std::string wanted = ids.is_array() ? WriteJson(ids) : "";
  Rows rows = database.Ask(
      "SELECT id, kind, number, content FROM elements WHERE scene = ?1 AND id > ?2 AND number <> ''"
      " AND (?3 = '' OR number IN (SELECT value FROM json_each(iif(?3 = '', '[]', ?3)))) ORDER BY id LIMIT ?4",
      scene, from, wanted, static_cast<int64_t>(Most));
  int64_t last = 0;
  while (rows.Next()) {
    things.push_back({{"id", rows.Text(2)},
                      {"type", ThingRecord::Types[std::clamp<int64_t>(rows.Number(1), 0, ThingRecord::Model)]},
                      {"data", ReadJson(rows.Text(3)).OrDefault()}});
    last = rows.Number(0);
  }
  Json answer{{"things", std::move(things)}};
  if (answer["things"].size() == Most) answer["next"] = last;
  return answer;
}

bool SavedThings::TakeBack(Database& database, int64_t scene, const Change& change) {
  const std::optional<Saved> thing = Find(database, scene, change.what);
  const Json before = ReadJson(change.before).OrDefault(), after = ReadJson(change.after).OrDefault();
  if (change.after.empty()) {  // it was removed
    if (thing) return false;
    const Json more = ReadJson(change.more).OrDefault(), &animation = PartOf(more, "animation");
    database.Run("INSERT INTO elements (id, scene, kind, number, content) VALUES (?, ?, ?, ?, ?)", WholeOf(more, "id"),
                 scene, WholeOf(more, "sort"), change.what, change.before);
    if (animation.is_object())
      database.Run("REPLACE INTO animations VALUES (?, ?, ?, ?)", scene, change.what, TextOf(animation, "type"),
                   TextOf(animation, "content"));
    return true;
  }
  if (!thing) return false;
  if (change.before.empty()) {  // it was placed
    if (!FieldUndo::IsAsLeft(thing->record.content, after) || !HangingUnder(database, scene, change.what).empty() ||
        !AnimationOf(database, scene, change.what).is_null())
      return false;
    Drop(database, scene, *thing);
    return true;
  }
  const Json back = FieldUndo::TakenBack(thing->record.content, before, after);
  if (back == thing->record.content) return false;
  database.Run("UPDATE elements SET content = ? WHERE id = ?", WriteJson(back), thing->id);
  return true;
}
