/*
 * Decides whether the player here may read a document yet. Rules are kept by reference in the
 * scene's records; Of takes the first that isn't empty, and Met hands what follows the colon to
 * the kind that a feature has added.
 */
#include "app/activity/documents/RevealRules.h"

#include "app/activity/documents/QueltDocs.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/space/elements/QueltRecords.h"

namespace Quelt::Creator {

std::vector<RevealRules::Choice> RevealRules::All() {
  std::vector<Choice> all{{"", UI::QueltLoc::Get("docs.reveal.always")}};
  for (const Kind& kind : *Kinds) std::ranges::move(kind.all(), std::back_inserter(all));
  return all;
}

std::string RevealRules::Of(const std::string& reference) {
  for (const SceneDocs* scene : QueltRecords::All<SceneDocs>(SceneDocsBlock::Block)) {
    const auto rule = scene->block().reveal.find(reference);
    if (rule != scene->block().reveal.end() && !rule->second.empty()) return rule->second;
  }
  return "";
}

// The rule of any record counts: one that stays in another would still hold.
void RevealRules::Set(const std::string& reference, const std::string& rule) {
  // An empty rule counts as written from the start, so it is erased wherever it stands. Otherwise
  // the first record takes the rule and the later ones lose theirs, which leaves a single place
  // for it.
  bool written = rule.empty();
  for (SceneDocs* scene : QueltRecords::All<SceneDocs>(SceneDocsBlock::Block)) {
    const bool has = scene->block().reveal.count(reference) > 0;
    if (written && !has) continue;
    QueltRecords::Change(*scene, [&](SceneDocsBlock& block) {
      if (std::exchange(written, true))
        block.reveal.erase(reference);
      else
        block.reveal[reference] = rule;
    });
  }
}

bool RevealRules::Met(std::string_view rule) {
  const size_t colon = rule.find(':');
  if (colon == rule.npos) return true;
  const Kind* kind = Kinds->Find(rule.substr(0, colon));
  // For "clue:knife" the kind "clue" is asked about "knife". If no such kind was added, the
  // document stays readable.
  return !kind || kind->met(rule.substr(colon + 1));
}

bool RevealRules::Allows(const std::string& reference) {
  const std::string rule = Of(reference);
  return rule.empty() || std::ranges::count(QueltDocs::Given(), reference) > 0 || Met(rule);
}

}  // namespace Quelt::Creator
