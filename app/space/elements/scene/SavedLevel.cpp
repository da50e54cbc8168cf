/*
 * Takes over a saved scene and works out which of its rows are placed, and in which order.
 * UseSaved drops older copies, moves the level behind a shared pointer, and then has NoteRows
 * build the lookup by id and the list for placing. Both hold plain pointers into the level's own
 * lists, so they have to be rebuilt whenever myTP is replaced.
 */
#include "app/space/elements/scene/SavedLevel.h"

#include <algorithm>

#include "app/space/elements/scene/SavedElements.h"
#include "base/Log.h"
#include "base/Numbers.h"

namespace {

// An element that was saved again may stand in the list several times: its newest row counts, in the place of the
// first.
template <class T>
void KeepNewest(std::vector<T>& rows, const char* sort) {
  // A missing or unreadable Id counts as 0 and loses to any positive one.
  auto number = [](const T& row) { return Numbers::ParseLong(row.Id.value_or("")).value_or(0); };
  std::vector<T> kept, nameless;
  std::map<std::string, size_t> places;
  for (T& row : rows) {
    std::string who = row.randomNumber.value_or("");
    // Rows without an id can't be told apart as copies, so all of them are kept, behind the
    // others.
    if (who.empty()) {
      nameless.push_back(std::move(row));
      continue;
    }
    // Rows a (Id 5), b (6), a (9) become a (9), b (6). With equal Ids the earlier row stays.
    auto [place, fresh] = places.try_emplace(who, kept.size());
    if (fresh)
      kept.push_back(std::move(row));
    else if (number(row) > number(kept[place->second]))
      kept[place->second] = std::move(row);
  }
  size_t older = rows.size() - kept.size() - nameless.size();
  if (older)
    Log::Info("[SceneLoad] " + std::to_string(older) + " older copies of " + sort + " rows left out (newest kept)");
  std::ranges::move(nameless, std::back_inserter(kept));
  rows = std::move(kept);
}

}  // namespace

// Documents and surroundings aren't searched for copies, only activated.
void SavedLevel::KeepNewestCopies(TP& level) {
  KeepNewest(level.Textes, "TPTexte");
  KeepNewest(level.Lumieres, "Lumiere");
  KeepNewest(level.Cameras, "TPCamera");
  KeepNewest(level.Characters, "TPCharacter");
  // Whatever an older record says, all of it is placed active.
  auto activate = [](auto& rows) {
    for (auto& row : rows) row.isActive = true;
  };
  activate(level.Textes);
  activate(level.Lumieres);
  activate(level.Cameras);
  activate(level.Characters);
  activate(level.Documents);
  activate(level.ElementsEnvironnement);
}

void SavedLevel::UseSaved(TP details) {
  KeepNewestCopies(details);
  myTP = std::make_shared<const TP>(std::move(details));
  NoteRows();
}

void SavedLevel::NoteRows() {
  records_.clear();
  rows_.clear();
  auto note = [this](const auto& list) {
    for (const auto& row : list) {
      // The first row with an id keeps it, so the order of the calls below decides: a document
      // wins over a camera.
      if (!row.randomNumber.value_or("").empty()) records_.try_emplace(*row.randomNumber, &row);
    }
  };
  note(myTP->Documents);
  note(myTP->Cameras);
  note(myTP->Textes);
  note(myTP->Lumieres);
  note(myTP->Characters);
  note(myTP->ElementsEnvironnement);
  // If two elements had one id, everybody would find the first.
  auto place = [this](const auto& list) {
    for (const auto& row : list) {
      if constexpr (requires { row.Added; }) {
        // Types without this field are placed without the test.
        if (row.Added != "1") continue;
      }
      // This compares addresses: a row whose id is empty or belongs to an earlier row doesn't find
      // itself.
      if (FindObjectDataByApiID(row.randomNumber.value_or("")) == &row)
        rows_.push_back(&row);
      else
        Log::Warning("[SceneMaker] '" + SavedElement::Of(row).name + "' has no id of its own and is not placed.");
    }
  };
  place(myTP->Cameras);
  place(myTP->Textes);
  place(myTP->Lumieres);
  place(myTP->Documents);
  place(myTP->Characters);
  place(myTP->ElementsEnvironnement);
}

const IQueltRecord* SavedLevel::FindObjectDataByApiID(const std::string& id) const {
  auto found = records_.find(id);
  return found == records_.end() ? nullptr : found->second;
}
