// One step in the form of an event.
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/panels/CalmFields.h"
#include "app/older/editor/OlderEventWords.h"
#include "app/older/editor/QueltTriggerEventsUiManager.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Extra = EventTargets::Extra;

namespace {

// The position of a name in this span is also its row in the drop-down that Build makes, so a
// picked row leads straight back to the kind.
std::span<const std::string_view> KindsOf(const DoubleTarget& step) {
  return step.isEvent ? NamesOf<QueltEventsType>() : NamesOf<QueltConditionType>();
}

// Empty if the target has no animations, which leaves the step without one.
std::string FirstAnimation(const std::string& target) {
  const std::vector<std::string> names = EventTargets::AnimationsOf(target);
  return names.empty() ? "" : names.front();
}

CreatorPick::Options Choices(const std::vector<EventTargets::Choice>& all) {
  CreatorPick::Options options;
  for (const EventTargets::Choice& one : all) options.push_back({.id = one.id, .words = one.words});
  return options;
}

}  // namespace

// As high and as light as the drop-downs beside it.
void QueltEventListUI::Pick(Node& row, CreatorPick::Options options, const std::string& chosen,
                            const Action<const std::string&>& picked) {
  QueltButton& field = CreatorPick::Field(row, std::move(options), chosen, picked);
  Factory::Size(field, -1, 38, 1);
  auto* words = field.label->node().Get<UI::QueltThemedText>();
  words->role = TextRole::BodySmall;
  words->Apply();
}

// A choice that changes other fields builds all steps anew; typing a number doesn't.
void QueltEventListUI::Build(Node& parent, QueltTriggerEventsUiManager& form, size_t at) {
  std::vector<DoubleTarget>& steps = form.draft_.targetObjects;
  // This reference is good only while the card is being built. The callbacks keep the index
  // instead, because the draft's steps can move or go before a click comes.
  const DoubleTarget& step = steps[at];
  // A pick can arrive after its step is gone, hence the check of the index. The steps are shown
  // anew in either case.
  const auto change = [&form, at](auto apply) {
    if (at < form.draft_.targetObjects.size()) apply(form.draft_.targetObjects[at]);
    form.ShowSteps();
  };
  Box& card = CreatorUI::Card(parent, "Step_" + std::to_string(at + 1), ColorRole::SurfaceRaised, 10, 10, 6);

  Box& head = CreatorUI::Row(card, "Head", 4, 30);
  CreatorUI::Words(head,
                   QueltLoc::Get(step.isEvent ? "events.older.step.event" : "events.older.step.condition",
                                 {static_cast<int>(at) + 1}),
                   TextRole::BodyStrong);
  CreatorUI::Spring(head);
  const auto move = [&](const char* name, const char* icon, const char* tip, int by) {
    // The swap doesn't check its index; it relies on the button being off where the goal lies
    // outside the steps. Of three steps, the first has Up leading to -1 and the last has Down
    // leading to 3, so both are off.
    const auto to = static_cast<int>(at) + by;
    CreatorUI::IconButton(head, name, icon, tip,
                          {&form,
                           [&form, at, to] {
                             std::swap(form.draft_.targetObjects[at],
                                       form.draft_.targetObjects[static_cast<size_t>(to)]);
                             form.ShowSteps();
                           }},
                          ControlSize::Small)
        .SetInteractable(to >= 0 && to < static_cast<int>(steps.size()));
  };
  move("Up", "keyboard_arrow_up", "events.older.up.tip", -1);
  move("Down", "keyboard_arrow_down", "events.older.down.tip", 1);
  CreatorUI::IconButton(head, "Delete", "delete", "events.older.step.delete.tip",
                        {&form,
                         [&form, at] {
                           // Later steps move up by one, so the indexes held by their cards are
                           // out of date until ShowSteps builds them anew.
                           form.draft_.targetObjects.erase(form.draft_.targetObjects.begin() + static_cast<long>(at));
                           form.ShowSteps();
                         }},
                        ControlSize::Small);

  const auto kinds = KindsOf(step);
  std::vector<std::string> words;
  int chosen = -1;
  for (const std::string_view kind : kinds) {
    // Stored kinds match in any letter case. The size of words before the push is the row of this
    // kind.
    if (Text::EqualIgnoringCase(kind, step.kind)) chosen = static_cast<int>(words.size());
    words.push_back(OlderEventWords::Step(step.isEvent, kind));
  }
  DropDown& kind = CreatorUI::Dropdown(card, words, chosen,
                                       {&form, [change, kinds](int row) {
                                          change([&](DoubleTarget& now) {
                                            now.kind = kinds[static_cast<size_t>(row)];
                                            // What was chosen for the old kind, a parent, an
                                            // animation or a value, has no meaning for the new
                                            // one.
                                            now.AdditionalTarget = now.AdditionalTargetName = "";
                                            const auto targets = EventTargets::List(now.isEvent, now.kind);
                                            // The target stays if the new kind can have it too.
                                            // Otherwise a single candidate is taken at once, while
                                            // with none or several the target is emptied: for
                                            // target c, the choices a and b give an empty one, a
                                            // alone gives a.
                                            if (!std::ranges::count(targets, now.target, &EventTargets::Choice::id))
                                              now.target = targets.size() == 1 ? targets.front().id : "";
                                            // Has to follow the choice of the target, since the
                                            // animation comes from it.
                                            if (EventTargets::ExtraOf(now.isEvent, now.kind) == Extra::Animation)
                                              now.AdditionalTargetName = FirstAnimation(now.target);
                                          });
                                        }});
  kind.node().name = "Kind";
  // A kind that isn't in the list is shown by its stored name and stays in the draft until another
  // is picked.
  if (chosen < 0) kind.ShowNone(step.kind.empty() ? QueltLoc::Get("events.older.step.choose") : step.kind);

  constexpr float Caption = 90;
  Box& target = CreatorUI::LabelledRow(card, "events.older.step.target", Caption);
  target.node().name = "Target";
  Pick(target, Choices(EventTargets::List(step.isEvent, step.kind)), step.target,
       {&form, [change](const std::string& id) {
          change([&](DoubleTarget& now) {
            now.target = id;
            // The animation belonged to the previous target, so the first one of the new target
            // replaces it.
            if (EventTargets::ExtraOf(now.isEvent, now.kind) == Extra::Animation)
              now.AdditionalTargetName = FirstAnimation(id);
          });
        }});

  switch (EventTargets::ExtraOf(step.isEvent, step.kind)) {
    case Extra::None: break;
    case Extra::Parent: {
      CreatorPick::Options parents = Choices(EventTargets::All());
      // The empty id stands for no parent. It is also what a change of kind leaves in
      // AdditionalTarget, so this choice is then the one shown.
      parents.insert(parents.begin(), {.id = "", .words = QueltLoc::Get("events.older.step.noParent"), .here = true});
      Box& row = CreatorUI::LabelledRow(card, "events.older.step.parent", Caption);
      Pick(row, std::move(parents), step.AdditionalTarget,
           {&form, [change](const std::string& id) { change([&](DoubleTarget& now) { now.AdditionalTarget = id; }); }});
      break;
    }
    case Extra::Animation: {
      const std::vector<std::string> names = EventTargets::AnimationsOf(step.target);
      const auto now = std::ranges::find(names, step.AdditionalTargetName);
      Box& line = CreatorUI::LabelledRow(card, "events.older.step.animation", Caption);
      line.node().name = "Animation";
      // The callback keeps its own copy of the names, so a row means the animation that was listed
      // when the card was built.
      DropDown& list = CreatorUI::Dropdown(
          line, names, now == names.end() ? -1 : static_cast<int>(now - names.begin()),
          {&form, [change, names](int row) {
             change([&](DoubleTarget& step) { step.AdditionalTargetName = names[static_cast<size_t>(row)]; });
           }});
      // An animation that the target doesn't have is still shown by its name, and the draft keeps
      // it.
      if (now == names.end()) list.ShowNone(step.AdditionalTargetName);
      break;
    }
    case Extra::Value: {
      Box& row = CreatorUI::LabelledRow(card, "events.older.step.value", Caption);
      row.node().name = "Value";
      TextField& value = CreatorUI::Field(row, "", step.AdditionalTargetName, {}, 120);
      // AdditionalTargetName holds the value here but an animation's name in the case above;
      // ExtraOf decides which is meant. The text is stored trimmed, without a check that it is a
      // number.
      value.changed.Listen(&form, [&form, at](const std::string& typed) {
        form.draft_.targetObjects[at].AdditionalTargetName = Text::Trim(typed);
      });
      break;
    }
  }
  // Comes last, when the card has all its fields.
  CalmFields(card.node());
}

}  // namespace Quelt::Creator
