/*
 * Builds dropdowns that fetch their options from a callback, and chips and switch rows that show
 * words as given. `Dropdown` starts with an empty list and adds a component to its node, which
 * holds the callback, the chosen id and the options last fetched. A pick travels from a row's
 * index through those options to an id, which is kept and then handed to the caller.
 */
#include "app/interface/panels/CreatorLists.h"

#include "app/interface/widgets/QueltTick.h"
#include "engine/interface/canvas/PointerModule.h"
#include "engine/interface/controls/DropDown.h"

namespace Quelt::Creator {

namespace {

// Keeps what a list offers up to date.
struct AsksForOptions final : Component, DownHandler, SelectHandler {
  CreatorLists::Options ask;
  std::string chosen;
  std::vector<CreatorLists::Option> offered;
  int documents = 0;
  bool opensAgain = false;

  void Ask() {
    DropDown& list = *node().Get<DropDown>();
    // The open rows report indexes into `offered`, so neither may change under them.
    if (list.isOpen()) return;
    // Noted before asking: if `ask` itself raises the count, the next frame asks again.
    documents = CreatorLists::documentsRead;
    offered = ask();
    std::vector<std::string> words;
    for (const CreatorLists::Option& option : offered) words.push_back(option.words);
    list.SetOptions(words);
    const auto place = std::ranges::find(offered, chosen, &CreatorLists::Option::id);
    // `chosen` is kept though it isn't offered: with "b" chosen, a and c show none, and a later a,
    // b, c selects index 1.
    if (place == offered.end())
      list.ShowNone(QueltLoc::Get("list.choose"));
    else
      list.SetQuietly(static_cast<int>(place - offered.begin()));
  }
  void OnPointerDown(PointerEvent&) override { Ask(); }
  void OnSelect() override { Ask(); }  // before its keys open it
  void OnFrame() override {
    DropDown& list = *node().Get<DropDown>();
    if (std::exchange(opensAgain, false)) list.Open();  // it has the height of its new rows now
    if (documents == CreatorLists::documentsRead) return;
    if (list.isOpen()) {
      // `documents` stays behind, so the next frame tries again.
      if (PointerModule::Holds(node())) return;  // one of its rows is being pressed
      // Closed first, as `Ask` does nothing while the list is open.
      list.Close();
      opensAgain = true;
    }
    Ask();
  }
};

}  // namespace

DropDown& CreatorLists::Dropdown(Node& parent, Options options, std::string chosen,
                                 const Action<const std::string&>& picked, float width) {
  DropDown& dropdown = CreatorUI::Dropdown(parent, {}, 0, {}, width);
  auto& asks = dropdown.node().Add<AsksForOptions>();
  asks.ask = std::move(options);
  asks.chosen = std::move(chosen);
  asks.Ask();
  dropdown.changed.Listen(Action<int>(&asks, [&asks, picked](int at) {
    asks.chosen = asks.offered[static_cast<size_t>(at)].id;
    picked(std::string(asks.chosen));  // the page may be gone afterwards
  }));
  return dropdown;
}

QueltButton& CreatorLists::Chip(Node& grid, const Option& option, bool chosen, const Action<>& press) {
  QueltButton& chip = CreatorUI::Button(grid, "", ButtonVariant::Secondary, "", press, ControlSize::Small);
  chip.node().name = "Chip_" + option.id;
  chip.label->SetTags(false).SetText(option.words).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  chip.SetSelected(chosen);
  return UI::QueltTick::Add(chip);
}

Toggle& CreatorLists::SwitchRow(Node& parent, std::string_view words, bool on, const Action<bool>& changed) {
  Toggle& toggle = CreatorUI::SwitchRow(parent, "", "", on, changed);
  // Needs a child "Words" beside the toggle, with a label for the text.
  toggle.node().parent()->Child("Words")->Below<Label>()->SetTags(false).SetText(words);
  return toggle;
}

}  // namespace Quelt::Creator
