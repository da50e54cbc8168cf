/*
 * Keeps the lines that a room call brings and shows them as a window of targets, each with its
 * steps. loadMenu stores the lines, then refills the window if it is open, or else asks
 * ScreenTurns for a turn, which runs Open. Open and Fill work from the stored lines, so a list
 * that comes in during the wait is the one shown.
 */
#include "app/older/training/TargetsUiLoader.h"

#include "app/interface/focus/ScreenTurns.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/network/FixedViews.h"
#include "app/network/NetView.h"
#include "app/older/training/TargetsCreator.h"

using namespace Quelt::Creator;

void TargetsUiLoader::OnCreate() {
  if (!Instance) Instance = this;
  RoomView& view = node().Need<NetView>().view();
  view.TakeFixed(FixedViews::Targets);
  view.calls.Add(std::string(Call), this, &TargetsUiLoader::loadMenu);
}

void TargetsUiLoader::loadMenu(const RoomList& lines) {
  lines_.clear();
  for (const RoomValue& line : lines) lines_.push_back(line.Or<std::string>(""));
  if (IsOpen()) return Fill();
  // The exchange sets waits_ and gives its former value, so a second list that comes before the
  // turn asks for no second one.
  if (!std::exchange(waits_, true)) ScreenTurns::Ask({ScreenTurns::Call, {this, &TargetsUiLoader::Open}, &IsShown});
}

void TargetsUiLoader::Open() {
  waits_ = false;
  // An empty list may have come in during the wait. waits_ is cleared before this return, or no
  // later list could ask for a turn.
  if (lines_.empty()) return;
  window_ = CreatorUI::MakeModal("QueltTargetList", "targets.list.title", 540, 620);
  Quelt::Creator::PlayPaper::Under(*window_);
  window_->InPlay();
  window_->Closing.Listen(this, &TargetsUiLoader::Close);
  Fill();
  window_->Show(true);
}

void TargetsUiLoader::Fill() {
  Node& content = *window_->body;
  CreatorUI::Clear(content);
  const auto say = [](Node& place, std::string_view key, const QueltLoc::Arguments& values, TextRole role,
                      ColorRole colour = ColorRole::TextPrimary) -> Label& {
    return CreatorUI::Words(place, QueltLoc::Get(key, values), role, colour).SetTags(false);
  };
  // The time stands beside the title, and beside what else there is to say.
  const auto addWords = [&](Node& place, std::string_view key, const QueltLoc::Arguments& values,
                            TextRole role) -> Node& {
    Node& words = CreatorUI::Column(place, "Words", 4).node();
    Quelt::UI::QueltUIFactory::Size(*words.Get<Box>(), 10, -1, 1);
    say(words, key, values, role).SetWrap(true);
    return words;
  };
  const auto addTime = [&](Node& place, std::string_view key, float minutes) {
    // Exactly 1 minute takes the singular form; 0 or 1.5 keeps the key as it is.
    const std::string words = minutes == 1 ? QueltLoc::PluralKey(key, 1) : std::string(key);
    say(place, words, {minutes}, TextRole::Caption, ColorRole::TextSecondary).SetWrap(false).SetMargins({.top = 4});
  };
  for (const Target& target : TargetsCreator::getListOfTargetsFromJsoNString(lines_)) {
    // Fill has emptied the content, so the first target gets no gap above it and each later one
    // does.
    if (!content.children().empty()) Quelt::UI::QueltUIFactory::Size(content.AddChild("Gap"), 1, 8);
    Node& head = CreatorUI::Row(content, "Target", 12, -1, Align::UpperLeft).node();
    addWords(head, "targets.list.target", {target.title}, TextRole::Subheading);
    addTime(head, "targets.list.time", target.time);
    int number = 0;
    for (const TargetsStep& step : TargetsCreator::getStepsFromJson(target.steps)) {
      Node& row = CreatorUI::Row(CreatorUI::Card(content, "Step"), "Row", 12, -1, Align::UpperLeft).node();
      Node& words = addWords(row, "targets.list.step", {++number, step.title}, TextRole::BodyStrong);
      say(words, "targets.list.description", {step.description}, TextRole::BodySmall, ColorRole::TextSecondary)
          .SetWrap(true);
      addTime(row, "targets.list.estimated", step.estimatedTime);
    }
  }
}
