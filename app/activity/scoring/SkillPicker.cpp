/*
 * Builds a dropdown of the scene's skills from two lists that run in step, one of ids and one of
 * labels, and hands the id at the picked place to the caller's action.
 */
#include "app/activity/scoring/SkillPicker.h"

#include "app/activity/scoring/QueltScore.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

void SkillPicker::Row(Node& parent, std::string_view labelKey, std::string_view tipKey, float labelWidth,
                      std::string_view chosen, const Action<const std::string&>& set) {
  const std::vector<SkillDef>& skills = QueltScore::Setup().skills;
  // A chosen id keeps the row even when all skills are gone, so that it can still be taken off.
  if (skills.empty() && chosen.empty()) return;
  // The empty id comes first, so an empty choice is found at 0.
  std::vector<std::string> ids{""}, labels{QueltLoc::Get("score.rules.noSkill")};
  for (const SkillDef& skill : skills) {
    ids.push_back(skill.id);
    labels.push_back(skill.Name());
  }
  if (!std::ranges::count(ids, chosen)) {  // it was deleted
    ids.emplace_back(chosen);
    labels.push_back(QueltLoc::Get("flow.score.unknown"));
  }
  const int now = static_cast<int>(std::ranges::find(ids, chosen) - ids.begin());
  Box& row = CreatorUI::LabelledRow(parent, labelKey, labelWidth, tipKey);
  // The action holds its own copy of the ids, as it runs after this method has returned.
  CreatorUI::Dropdown(row.node(), labels, now, Action<int>([ids, set](int at) { set(ids[static_cast<size_t>(at)]); }));
}

}  // namespace Quelt::Creator
