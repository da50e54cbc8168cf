/*
 * Builds the controls for keyword groups, which write straight into the item's data. Each callback
 * keeps the place of its group and looks it up again, because a reference into the array could
 * dangle once groups are added or removed. Each edit ends with Changed; adding and removing also
 * call Refresh, since the cards and the choices for "need" depend on the number of groups.
 */
#include "app/activity/questions/text/KeywordsEditor.h"

#include "app/activity/questions/text/FreeText.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr size_t Longest = 400;

// Puts an empty array in place of anything else, so even building the editor can write to the
// data.
Json& Groups(QuizEditContext& context) {
  Json& groups = context.Data()["groups"];
  if (!groups.is_array()) groups = Json::array();
  return groups;
}

// The add button stores this name and AddGroup compares with it, so both have to build it here.
std::string FocusOf(size_t place) { return "groups/" + std::to_string(place); }

TextField& AddText(Node& parent, QuizEditContext& context, size_t place, const std::string& key,
                   std::string_view placeholderKey) {
  auto write = [&context, place, key](const std::string& typed) {
    Json& groups = Groups(context);
    // The group may be gone by the time this is called.
    if (place >= groups.size() || !groups[place].is_object()) return;
    Json& texts = groups[place][key];
    if (!texts.is_object()) texts = Json::object();
    const std::string text = Text::Cut(Text::Trim(typed), Longest);
    // An emptied text loses its entry instead of staying as a blank one.
    if (text.empty())
      texts.erase(context.language);
    else
      texts[context.language] = text;
    context.Changed();
  };
  TextField& field = CreatorUI::Field(parent, placeholderKey,
                                      TextOf(PartOf(Groups(context)[place], key), context.language), {&context, write});
  field.limit = Longest;
  return field;
}

void AddGroup(Node& parent, QuizEditContext& context, size_t place) {
  Box& card = CreatorUI::Card(parent, "Group_" + std::to_string(place), ColorRole::SurfaceSunken, 12, 10, 6);
  Box& head = CreatorUI::Row(card, "Head", 8, 38);
  TextField& name = AddText(head, context, place, "name", "quiz.keywords.group.placeholder");
  if (context.focus == FocusOf(place)) name.StartTyping();
  auto remove = [&context, place] {
    Json& groups = Groups(context);
    // Later groups move down by one, so the places held by their cards are out of date until the
    // refresh.
    if (place < groups.size()) groups.erase(place);
    // All that are left: the number shall not come back with the next group.
    const int left = static_cast<int>(groups.size());
    // With 3 groups and a need of 2, removing one leaves 2, and the number is erased: all are
    // needed again.
    if (IntOf(context.Data(), "need") >= left) context.Data().erase("need");
    context.Changed();
    context.Refresh();
  };
  CreatorUI::IconButton(head, "Remove", "delete", "quiz.keywords.group.remove", {&context, remove}, ControlSize::Small);
  AddText(card, context, place, "words", "quiz.keywords.words.placeholder");
}

}  // namespace

void KeywordsEditor::Build(Node& parent, QuizEditContext& context) {
  const size_t count = Groups(context).size();
  for (size_t i = 0; i < count; ++i) {
    // An entry that is no object gets no card but keeps its place, so the others still write to
    // the right one.
    if (Groups(context)[i].is_object()) AddGroup(parent, context, i);
  }
  auto add = [&context] {
    Json group = Json::object();
    group["name"] = group["words"] = Json::object();
    // Taken before the group is added, the size is the new group's place: with 2 groups,
    // "groups/2".
    context.focus = FocusOf(Groups(context).size());
    Groups(context).push_back(std::move(group));
    context.Changed();
    context.Refresh();
  };
  QueltButton& more = CreatorUI::Button(parent, "quiz.keywords.addGroup", ButtonVariant::Secondary, "add",
                                        {&context, add}, ControlSize::Small);
  Factory::FillWidth(more);
  more.SetInteractable(count < FreeText::MostGroups);
  CreatorUI::Hint(parent, "quiz.keywords.hint");

  std::vector<std::string> names{QueltLoc::Get("quiz.keywords.need.all")};
  // The index in this list is the number that gets stored, with 0 for all. Three groups offer all,
  // 1 and 2, as 3 would be the same as all.
  for (size_t i = 1; i < count; ++i) names.push_back(QueltLoc::Get("quiz.keywords.need.n", {i, count}));
  const int need = IntOf(context.Data(), "need");
  auto choose = [&context](int chosen) {
    context.Data()["need"] = chosen;
    context.Changed();
  };
  Box& row = CreatorUI::LabelledRow(parent, "quiz.keywords.need", 180);
  CreatorUI::Dropdown(row, names, need > 0 && need < static_cast<int>(count) ? need : 0, {&context, choose});
  auto show = [&context](bool on) {
    context.Data()["showGroups"] = on;
    context.Changed();
  };
  CreatorUI::SwitchRow(parent, "quiz.keywords.show", "quiz.keywords.show.hint",
                       FlagOf(context.Data(), "showGroups", true), {&context, show});
}

}  // namespace Quelt::Creator
