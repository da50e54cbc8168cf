/*
 * Places, changes, removes and lists the saved things of a scene, and takes such changes back.
 * ToSpawn and ToUpdate check the arguments and build the records in a read, then return a function
 * that writes them; it makes sure that what was read still holds, and otherwise throws
 * ChangedMeanwhile. Remove does its work at once in the database it is given. These three gather
 * an Outcome with the answer, the ops and the Changes. An empty `before` or `after` in a Change
 * later tells ToTakeBack that the thing was placed or removed.
 */
#include "service/agents/SavedThings.h"

#include <ranges>
#include <set>

#include "base/Random.h"
#include "service/agents/FieldUndo.h"
#include "service/agents/ThingRecord.h"
#include "service/routing/Backend.h"
#include "service/spaces/ElementRows.h"
#include "service/spaces/SceneSize.h"
#include "service/spaces/ShownDocuments.h"
#include "service/storage/DocumentNames.h"
#include "service/storage/LaidOver.h"

namespace {

using AgentBatches::Change;
using AgentBatches::Kind;

constexpr const char* NotHere = "Not saved in this scene: somebody has placed it and not saved yet, or it is gone.";

// The text is kept beside the parsed record because CheckIsSame compares it with the row; writing
// the record anew might not give the same text.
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

void CheckIsSame(Database& database, const Saved& thing) {
  const bool isThere = database.Ask("SELECT 1 FROM elements WHERE id = ?", thing.id).Next();
  if (!isThere || !database.Holds("elements", "content", thing.id, thing.text)) throw ChangedMeanwhile();
}

void Put(Database& database, const Saved& thing, const std::string& text, const Json& record) {
  CheckIsSame(database, thing);
  // The parent stands in the record and in a column of its own, which CheckParent and RemoveWhole
  // follow, so both are written together.
  ElementRows::Change(database, thing.id, text, TextOf(record, "parent"));
}

SavedThings::Outcome Begun() { return {.answer = {{"done", Json::array()}, {"refused", Json::array()}}}; }

// Does it for each, and notes for which it couldn't be done.
template <class Work>
void ForEach(const Json& list, SavedThings::Outcome& outcome, Work work) {
  for (const Json& one : list) {
    const std::string id = one.is_object() ? TextOf(one, "id") : AsText(one).value_or("");
    // A refusal leaves out just this one, and the rest goes on. What `work` did before it threw
    // stays, so it must check first and note its results last.
    try {
      work(one, id);
    } catch (const Refusal& refusal) {
      outcome.answer["refused"].push_back({{"id", id}, {"why", refusal.error}});
    }
  }
}

bool IsThere(Database& database, int64_t scene, const std::string& number) {
  return database
      .Ask("SELECT 1 FROM elements WHERE scene = ? AND kind IN (0, 1, 2, 3, 4, 5) AND number = ? AND number <> ''",
           scene, number)
      .Next();
}

// Eight digits, drawn again while a thing of this scene has them. ToSpawn checks once more in the
// write, as nothing holds the number until then.
std::string NewNumber(Database& database, int64_t scene) {
  std::string number;
  do number = std::to_string(Random::Shared().Whole(10'000'000, 99'999'999));
  while (IsThere(database, scene, number));
  return number;
}

// Walks from the wanted parent up to the top and refuses at the first number met twice. If B hangs
// under A and A shall hang under B, the walk goes to B, then to A, which has been in `above` from
// the start. Loops that are already saved end in the same way.
void CheckParent(Database& database, int64_t scene, const std::string& number, std::string parent) {
  std::set<std::string> above{number};
  while (!parent.empty()) {
    Rows rows = database.Ask(
        "SELECT parent FROM elements WHERE scene = ? AND kind IN (0, 1, 2, 3, 4, 5) AND number = ? AND number <> ''",
        scene, parent);
    if (!rows.Next()) throw Refusal{400, "refused", "The thing under which it shall hang is not saved in this scene."};
    if (!above.insert(parent).second) throw Refusal{400, "refused", "It can't hang under itself."};
    // Programs save what hangs under nothing as its own parent.
    std::string next(rows.Text(0));
    parent = next == parent ? "" : std::move(next);
  }
}

// Its own animations; a null where it has none.
Json AnimationOf(Database& database, int64_t scene, const std::string& number) {
  Rows rows = database.Ask("SELECT type, content FROM animations WHERE scene = ? AND element = ?", scene, number);
  return rows.Next() ? Json{{"type", rows.Text(0)}, {"content", rows.Text(1)}} : Json();
}

std::vector<std::string> HangingUnder(Database& database, int64_t scene, const std::string& number) {
  std::vector<std::string> numbers;
  Rows rows = database.Ask(
      "SELECT number FROM elements WHERE scene = ? AND parent = ? AND parent <> '' AND number <> ''"
      " AND number <> parent",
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
    // UNION drops numbers already found, so the recursion ends even where groups hang in a ring.
    // In SQLite, CROSS JOIN also fixes the order of the join, so members are looked up from the
    // parents found so far. The block ends the life of `rows` before the same tables are deleted
    // from.
    Rows rows = database.Ask(
        "WITH RECURSIVE whole (number) AS (SELECT ?2 UNION SELECT elements.number FROM whole CROSS JOIN elements"
        " ON scene = ?1 AND parent = whole.number AND parent <> '' AND elements.number <> '')"
        " SELECT id, kind, whole.number, elements.content, type, animations.content FROM whole"
        " CROSS JOIN elements ON elements.scene = ?1 AND kind IN (0, 1, 2, 3, 4, 5) AND elements.number = whole.number"
        " AND elements.number <> '' LEFT JOIN animations ON animations.scene = ?1 AND element = whole.number",
        scene, number);
    while (rows.Next()) {
      const Json animation = rows.Empty(4) ? Json() : Json{{"type", rows.Text(4)}, {"content", rows.Text(5)}};
      // `after` is empty, which marks a removal. `more` keeps the row id, the kind and the
      // animation, which ToTakeBack needs to put the thing back.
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
  // The query reads a group before its members: with 2 under 1 and 3 under 2 it finds 1, 2, 3, and
  // the ops say 3, 2, 1.
  for (Change& change : std::views::reverse(removed)) {
    outcome.ops.push_back({{"op", "remove"}, {"id", change.what}});
    outcome.changes.push_back(std::move(change));
  }
}

}  // namespace

SavedThings::Work SavedThings::ToSpawn(Call& call, int64_t scene, const Json& things) {
  struct New {
    int64_t sort;
    std::string number, parent;
  };
  // `made`, `changes` and `ops` get one entry per thing, after the checks that can refuse it, so
  // that index i means the same thing in all three.
  auto made = std::make_shared<std::vector<New>>();
  auto outcome = std::make_shared<Outcome>(Begun());
  std::set<int64_t> pdfs;
  call.backend.storage.Read([&](Database& database) {
    ForEach(things, *outcome, [&](const Json& wanted, const std::string&) {
      ThingRecord thing = ThingRecord::Make(call, database, scene, wanted);
      New one{thing.sort, NewNumber(database, scene), TextOf(thing.content, "parent")};
      CheckParent(database, scene, one.number, one.parent);
      thing.content["randomNumber"] = one.number;
      std::string text = WriteJson(thing.content);
      pdfs.merge(PdfsIn(text));
      outcome->changes.push_back({Kind::Thing, one.number, "", std::move(text)});
      outcome->ops.push_back({{"op", "spawn"},
                              {"id", one.number},
                              {"type", ThingRecord::Types[thing.sort]},
                              {"kind", thing.Kind()},
                              {"data", thing.content},
                              {"link", thing.Link()},
                              {"name", thing.Name()}});
      outcome->answer["done"].push_back(one.number);
      made->push_back(std::move(one));
    });
  });
  const std::string place = "scene:" + std::to_string(scene);
  return [=, shows = ShownDocuments::ToNote(call, place, pdfs)](Database& database) {
    for (size_t i = 0; i < made->size(); ++i) {
      const New& one = (*made)[i];
      // Between the read and now the number may have been taken or the parent removed.
      if (IsThere(database, scene, one.number) || (!one.parent.empty() && !IsThere(database, scene, one.parent)))
        throw ChangedMeanwhile();
      const int64_t id = ElementRows::Add(database, scene, one.sort, one.number, outcome->changes[i].after, one.parent);
      // The row's id is known from here on; the op carries it, while the Change keeps the text
      // without it.
      outcome->ops[i]["data"]["Id"] = std::to_string(id);
    }
    ShownDocuments::Note(database, place, shows);
    // Moves the outcome out, so this function is good for one run.
    return std::move(*outcome);
  };
}

SavedThings::Work SavedThings::ToUpdate(Call& call, int64_t scene, const Json& things) {
  struct Changed {
    Saved before;
    ThingRecord now;
    std::string text = {};
  };
  auto changed = std::make_shared<std::map<std::string, Changed>>();  // each once, however often the call names it
  auto outcome = std::make_shared<Outcome>(Begun());
  std::set<int64_t> pdfs;
  size_t bytes = 0;
  call.backend.storage.Read([&](Database& database) {
    ForEach(things, *outcome, [&](const Json& wanted, const std::string& id) {
      // A thing named again builds on what the call has made of it so far, while `before` stays as
      // first read. So one Change leads from the saved state to the last one, though each naming
      // has an op of its own.
      auto known = changed->find(id);
      std::optional<Saved> found = known == changed->end() ? Find(database, scene, id) : std::nullopt;
      if (!found && known == changed->end()) throw Refusal{404, "not_found", NotHere};
      // Counted at each naming, also of the same thing: one of 2 MB that is named three times
      // counts as 6 MB.
      if ((bytes += found ? found->text.size() : known->second.before.text.size()) > LargestScene)
        throw Refusal{413, "refused", "So much can't be changed at once: name fewer things."};
      ThingRecord now = found ? found->record : known->second.now;
      Json told = now.Change(wanted);
      if (told.empty()) throw Refusal{400, "refused", "There is nothing to change in what was said of it."};
      if (told.contains("parent")) CheckParent(database, scene, id, TextOf(told, "parent"));
      if (found)
        changed->emplace(id, Changed{*std::move(found), std::move(now)});
      else
        known->second.now = std::move(now);
      Json op{{"op", "update"}, {"id", id}};
      op.update(told);
      outcome->ops.push_back(std::move(op));
      outcome->answer["done"].push_back(id);
    });
  });
  for (auto& [id, one] : *changed) {
    one.text = WriteJson(one.now.content);
    pdfs.merge(PdfsIn(one.text));
    // Keeps just what differs. Neither text is empty, even if nothing differs, so ToTakeBack
    // doesn't take it for a placing or a removal.
    const auto [before, after] = FieldUndo::Difference(one.before.record.content, one.now.content);
    outcome->changes.push_back({Kind::Thing, id, WriteJson(before), WriteJson(after)});
  }
  const std::string place = "scene:" + std::to_string(scene);
  return [=, shows = ShownDocuments::ToNote(call, place, pdfs)](Database& database) {
    for (const auto& [id, one] : *changed) Put(database, one.before, one.text, one.now.content);
    ShownDocuments::Note(database, place, shows);
    return std::move(*outcome);
  };
}

SavedThings::Outcome SavedThings::Remove(Database& database, int64_t scene, const Json& ids) {
  Outcome outcome = Begun();
  ForEach(ids, outcome, [&](const Json&, const std::string& id) {
    // It may have gone with what it hung under, in this very call.
    const bool isGone = std::ranges::find(outcome.changes, id, &Change::what) != outcome.changes.end();
    if (!isGone && !IsThere(database, scene, id)) throw Refusal{404, "not_found", NotHere};
    // For one that is gone already the query finds no rows and nothing more is noted; the id still
    // counts as done.
    RemoveWhole(database, scene, id, outcome);
    outcome.answer["done"].push_back(id);
  });
  return outcome;
}

Json SavedThings::List(Database& database, int64_t scene, const Json& ids, int64_t from) {
  constexpr size_t Most = 100;
  Json things = Json::array();
  const std::string wanted = ids.is_array() ? WriteJson(ids) : "";
  // Without a list of ids `wanted` is empty and the filter is off; iif then gives json_each a
  // valid "[]", as it fails on empty text. An empty list matches nothing. `from` is the last row
  // id already seen.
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
  // A full page may have more behind it: 250 things come as 100, 100 and 50, the last without
  // `next`. With exactly 100, an empty page follows.
  if (answer["things"].size() == Most) answer["next"] = last;
  return answer;
}

// An empty function means that the read already shows nothing can be taken back. What changes
// between this read and the write ends in false or ChangedMeanwhile.
std::function<bool(Database&)> SavedThings::ToTakeBack(Database& database, int64_t scene, const Change& change) {
  const std::optional<Saved> thing = Find(database, scene, change.what);
  if (change.after.empty()) {  // it was removed
    if (thing) return {};
    const Json more = ReadJson(change.more).OrDefault();
    const std::string parent = TextOf(ReadJson(change.before).OrDefault(), "parent");
    return [=](Database& write) {
      if (IsThere(write, scene, change.what)) throw ChangedMeanwhile();
      ElementRows::Add(write, scene, WholeOf(more, "sort"), change.what, change.before, parent, WholeOf(more, "id"));
      const Json& animation = PartOf(more, "animation");
      if (animation.is_object())
        write.Run("REPLACE INTO animations VALUES (?, ?, ?, ?)", scene, change.what, TextOf(animation, "type"),
                  TextOf(animation, "content"));
      return true;
    };
  }
  if (!thing) return {};
  const Json after = ReadJson(change.after).OrDefault();
  if (change.before.empty()) {  // it was placed
    if (!FieldUndo::IsAsLeft(thing->record.content, after)) return {};
    return [=](Database& write) {
      CheckIsSame(write, *thing);
      // What was hung under it since, or an animation it was given, would be left without its
      // thing, so the thing stays.
      if (!HangingUnder(write, scene, change.what).empty() || !AnimationOf(write, scene, change.what).is_null())
        return false;
      Drop(write, scene, *thing);
      return true;
    };
  }
  // If the change set name and size and somebody has renamed the thing since, the size goes back
  // and the new name stays. When nothing is left to take back, `back` equals what is there.
  const Json back = FieldUndo::TakenBack(thing->record.content, ReadJson(change.before).OrDefault(), after);
  if (back == thing->record.content) return {};
  return [=, text = WriteJson(back)](Database& write) {
    // Put compares with the record read above, not with `after`, so what others changed before
    // that read doesn't stop it.
    Put(write, *thing, text, back);
    return true;
  };
}
