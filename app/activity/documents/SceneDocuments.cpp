/*
 * Gathers the sheets that can be read in a scene and turns their marked blocks into clues. Load
 * fetches the knowledge bases and then the sheets, while Clues doesn't wait and works with what
 * the library knows by then. Before Load is done, the clues may therefore be incomplete.
 */
#include "app/activity/documents/SceneDocuments.h"

#include <set>

#include "app/activity/documents/QueltDocs.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/kit/QueltLoc.h"

namespace Quelt::Creator {

namespace {

using Ids = std::set<std::string>;

void AddSheet(Ids& sheets, const std::string& reference) {
  if (std::string id = DocRef::SheetId(reference); !id.empty()) sheets.insert(std::move(id));
}

// As far as the knowledge bases are known.
Ids Sheets(const ClueScope& scope) {
  Ids sheets;
  for (std::string& id : scope.Documents(DocDef::Kind)) sheets.insert(std::move(id));
  for (const std::string& reference : QueltDocs::Given()) AddSheet(sheets, reference);
  for (const std::string& base : SceneDocuments::Bases()) {
    const QueltDocs::Store::Typed known = QueltDocs::Library().Known(base);
    // A base that isn't known yet adds no sheets here, which is why Load reads the bases before it
    // calls this.
    if (!known) continue;
    for (const DocChapter& chapter : known->chapters) {
      for (const std::string& reference : chapter.docs) AddSheet(sheets, reference);
    }
  }
  return sheets;
}

void AddClues(std::vector<SceneClue>& clues, const DocDef& sheet) {
  for (const SheetBlock& block : sheet.blocks) {
    if (block.clue.value_or("").empty()) continue;
    clues.push_back({.def = QueltClues::OfDocument(sheet.id, block.id.value_or(""), sheet.Name(), *block.clue),
                     .kind = SceneClue::Doc,
                     .where = UI::QueltLoc::Get("kit.source.doc", {sheet.Name()})});
  }
}

// Resolve is called for all ids before the first is awaited. The documents themselves are dropped
// here, since Clues asks the library for them again.
Task<> Read(Ids ids) {
  std::vector<Task<QueltDocs::Store::Typed>> reading;
  for (const std::string& id : ids) reading.push_back(QueltDocs::Library().Resolve(id));
  for (const auto& one : reading) co_await one;
}

}  // namespace

std::vector<std::string> SceneDocuments::Bases() {
  std::vector<std::string> bases = QueltDocs::SceneKnowledge();
  for (const RoleDef& role : QueltPlayers::Setup().roles) {
    for (const std::string& id : role.can.docs) {
      // A base that the scene and a role share, or two roles, is listed once.
      if (!std::ranges::count(bases, id)) bases.push_back(id);
    }
  }
  return bases;
}

bool SceneDocuments::IsInBase(const std::string& document) {
  return std::ranges::any_of(Bases(), [&](const std::string& id) {
    const QueltDocs::Store::Typed base = QueltDocs::Library().FindHere(id);
    // One base that can't be found yet is enough for a yes, whatever the document.
    return !base || std::ranges::any_of(base->chapters, [&](const DocChapter& chapter) {
      return std::ranges::count(chapter.docs, document) > 0;
    });
  });
}

void SceneDocuments::Boot() { QueltClues::Register(Make<DocClues>()); }

std::vector<SceneClue> DocClues::Clues(const ClueScope& scope) const {
  std::vector<SceneClue> clues;
  const Ids sheets = Sheets(scope);
  for (const std::string& id : sheets) {
    if (const QueltDocs::Store::Typed sheet = QueltDocs::Library().Known(id)) AddClues(clues, *sheet);
  }
  if (scope.library) {
    for (const DocDef& sheet : QueltDocs::Library().Mine()) {
      // A sheet that the scene already uses gave its clues above and would otherwise list them
      // twice.
      if (!sheets.contains(sheet.id)) AddClues(clues, sheet);
    }
  }
  return clues;
}

// A knowledge base has to be read before its clues are known.
Task<> DocClues::Load(ClueScope scope) {
  const std::vector<std::string> bases = SceneDocuments::Bases();
  co_await Read(Ids(bases.begin(), bases.end()));
  co_await Read(Sheets(scope));
}

}  // namespace Quelt::Creator
