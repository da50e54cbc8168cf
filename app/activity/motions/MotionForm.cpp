/*
 * Builds the rows with which a motion is renamed and adjusted, and writes what is typed or picked
 * straight into the open document. Every edit goes through Changing, which looks the motion up
 * anew, writes to it and then reports whether the edit is settled. The rows outlive the call that
 * builds them, so their actions hold copies of the lookup and the report rather than a pointer to
 * the motion. Both Add and AddName need the motion to be open when they are called.
 */
#include "app/activity/motions/MotionForm.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/widgets/QueltSliderRelease.h"
#include "app/making/panels/KeepsName.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

std::string MotionForm::CategoryName(std::string_view category) {
  return QueltLoc::Get("motions.category." + std::string(category));
}

// Most motions don't go anywhere: there is nothing to choose then.
static Task<> StaysAnyway(Ref<Toggle> onTheSpot, QueltAnimations::Entry entry) {
  const auto data = co_await QueltAnimations::LoadMotion(std::move(entry));
  // The form may have been closed during the loading, which empties the Ref. If the motion can't
  // be loaded, the switch stays as it was and can still be used.
  if (!onTheSpot || !data || data->Travels()) co_return;
  onTheSpot->SetQuietly(true);
  onTheSpot->SetInteractable(false);
  const Node& words = *onTheSpot->node().parent()->Child("Words");
  if (words.children().size() > 1)  // its hint says why
    UI::LocalizedText::Say(words.children().back()->Get<::Label>(), "motions.inPlace.always");
}

static auto Changing(const MotionForm::Find& motion, const Action<bool>& changed) {
  return [motion, changed](auto&& write, bool settled = true) {
    // An edit that comes after the motion is gone is dropped, and nothing is reported.
    if (MotionDef* open = motion()) {
      write(*open);
      changed(settled);
    }
  };
}

void MotionForm::AddName(Node& column, const Find& motion, const Action<bool>& changed) {
  const auto change = Changing(motion, changed);
  TextField& field =
      CreatorUI::Field(CreatorUI::LabelledRow(column, "motions.form.name", LabelWidth), "", motion()->name.Get(),
                       Action<const std::string&>([change](const std::string& typed) {
                         const std::string name = Text::Trim(typed);
                         // A field that is blank or holds spaces alone leaves the old name in the
                         // document.
                         if (!name.empty())
                           change([&](MotionDef& open) { open.name.Set(Text::Cut(name, LongestName)); });
                       }));
  field.limit = LongestName;
  KeepsName(field, [motion] {
    const MotionDef* open = motion();
    return open ? open->name.Get() : "";
  });
}

void MotionForm::Add(Node& column, const Find& motion, const Action<bool>& changed, QueltAnimations::Entry entry) {
  // A copy for the starting values of the controls; later edits don't reach it.
  const MotionDef now = *motion();
  const auto change = Changing(motion, changed);
  std::vector<std::string> names;
  int chosen = 0;
  for (size_t i = 0; i < QueltAnimations::Categories.size(); ++i) {
    names.push_back(CategoryName(QueltAnimations::Categories[i]));
    // A category that isn't in the list leaves the first one showing, but the document keeps its
    // own until somebody picks.
    if (QueltAnimations::Categories[i] == now.category) chosen = static_cast<int>(i);
  }
  CreatorUI::Dropdown(
      CreatorUI::LabelledRow(column, "motions.fact.category", LabelWidth), names, chosen,
      Action<int>([change](int picked) {
        change([&](MotionDef& open) { open.category = QueltAnimations::Categories[static_cast<size_t>(picked)]; });
      }));
  // Rounds to twentieths: 1.13 becomes 22.6, then 23, then 1.15. The label and the stored value
  // share this, so they agree.
  const auto steps = [](float speed) { return std::nearbyint(speed * 20) / 20; };
  Slider& speed = CreatorUI::SliderRow(
      column, "motions.speed", 0.25f, 2, now.settings.speed.value_or(1),
      [steps](float at) { return "× " + UI::QueltNumbers::Say(steps(at), "0.##"); },
      Action<float>(
          [change, steps](float at) { change([&](MotionDef& open) { open.settings.speed = steps(at); }, false); }),
      LabelWidth);
  // Dragging has already written the speed, unsettled; letting go writes nothing more and just
  // reports it as settled.
  QueltSliderRelease::On(speed, Action<float>([change](float) { change([](MotionDef&) {}); }));
  // `which` says which setting the switch writes, so one lambda serves them all. The inner action
  // must copy `change` and `which`, as it runs long after this call.
  const auto flag = [&](const char* key, const char* hint, std::optional<bool> MotionSettings::* which) {
    return Ref(CreatorUI::SwitchRow(
        column, key, hint, (now.settings.*which).value_or(false),
        Action<bool>([change, which](bool on) { change([&](MotionDef& open) { open.settings.*which = on; }); })));
  };
  flag("motions.loop", "motions.loop.hint", &MotionSettings::loop);
  flag("motions.mirror", "motions.mirror.hint", &MotionSettings::mirror);
  if (now.source.kind == MotionSource::Upload)
    StaysAnyway(flag("motions.inPlace", "motions.inPlace.hint", &MotionSettings::inPlace), std::move(entry)).Forget();
}

}  // namespace Quelt::Creator
