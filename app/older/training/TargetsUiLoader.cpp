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
  if (!std::exchange(waits_, true)) ScreenTurns::Ask({ScreenTurns::Call, {this, &TargetsUiLoader::Open}, &IsShown});
}

void TargetsUiLoader::Open() {
  waits_ = false;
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
                      ColorRole colour = ColorRole::TextPrimary) {
    CreatorUI::Words(place, QueltLoc::Get(key, values), role, colour).SetTags(false).SetWrap(true);
  };
  const auto sayTime = [&](Node& place, std::string_view key, float minutes) {
    Box& row = CreatorUI::Row(place, "Time", 6);
    CreatorUI::Icon(row, "schedule", 18);
    say(row, key, {minutes}, TextRole::BodySmall, ColorRole::TextSecondary);
  };
  for (const Target& target : TargetsCreator::getListOfTargetsFromJsoNString(lines_)) {
    if (!content.children().empty()) Quelt::UI::QueltUIFactory::Size(content.AddChild("Gap"), 1, 8);
    Box& head = CreatorUI::Column(content, "Target", 4);
    say(head, "targets.list.target", {target.title}, TextRole::Subheading);
    sayTime(head, "targets.list.time", target.time);
    int number = 0;
    for (const TargetsStep& step : TargetsCreator::getStepsFromJson(target.steps)) {
      Box& card = CreatorUI::Card(content, "Step");
      say(card, "targets.list.step", {++number, step.title}, TextRole::BodyStrong);
      say(card, "targets.list.description", {step.description}, TextRole::Body);
      sayTime(card, "targets.list.estimated", step.estimatedTime);
    }
  }
}
