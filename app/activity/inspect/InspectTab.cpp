#include "app/activity/inspect/InspectTab.h"

#include "app/activity/inspect/QueltInspectView.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/ObjectKind.h"
#include "app/making/panels/QueltObjectRoles.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Kind = UI::QueltObjectKinds::Kind;

namespace {

bool CanBeLookedAt(const RuntimeMadeObject& object) {
  constexpr Kind Fits[]{Kind::Other, Kind::Model, Kind::Image, Kind::Document};
  return !object.env && !object.isSceneEnvironment && std::ranges::count(Fits, KindOf(object)) &&
         !QueltRecords::StandsAlone(object);
}

}  // namespace

void InspectTab::Register() {
  QueltInspectorTabs::Register<InspectTab>();
  QueltObjectRoles::Register({.id = QueltInspect::Kind,
                              .icon = "zoom_in",
                              .titleKey = "parts.inspect",
                              .lineKey = "parts.inspect.line",
                              .tabId = QueltInspect::Kind,
                              .order = 13,
                              .keywordsKey = "parts.inspect.words",
                              .can = &CanBeLookedAt,
                              .make = [](RuntimeMadeObject& object, const ObjectRole::Done& done) {
                                if (!object.node().Get<QueltInspect>())
                                  QueltRecords::Write(object, QueltInspect::Kind,
                                                      Record::ToTree(InspectBlock(), Record::Blocks));
                                done(true);
                              }});
}

void InspectTab::AddChoice(Node& page, const char* name, const Option& option) {
  CreatorUI::Label(page, option.key, TextRole::BodySmall, ColorRole::TextSecondary);
  std::vector<std::string> keys, tips;
  for (const char* value : option.values) {
    keys.push_back(std::string(option.key) + "." + value);
    tips.push_back(keys.back() + ".tip");
  }
  const std::string& now = feature()->block().*option.field;
  const auto chosen = std::ranges::find(option.values, now, [](const char* value) { return std::string_view(value); });
  CreatorUI::Choice(page, name, {keys.begin(), keys.end()},
                    chosen == option.values.end() ? 0 : static_cast<int>(chosen - option.values.begin()),
                    {this,
                     [this, option](int at) {
                       Edit([&](InspectBlock& block) { block.*option.field = option.values[static_cast<size_t>(at)]; });
                     }},
                    {}, {tips.begin(), tips.end()});
}

void InspectTab::Show(Node& page, QueltInspect& thing) {
  using Block = InspectBlock;
  CreatorUI::Hint(page, "parts.inspect.hint");
  AddChoice(page, "Open", {"inspect.open", &Block::open, {Block::Prompt, Block::Press}});
  AddChoice(page, "Turn", {"inspect.turn", &Block::turn, {Block::Free, Block::Around, Block::Front}});
  CreatorUI::SwitchRow(page, "inspect.zoom", "inspect.zoom.hint", thing.block().zoom,
                       {this, [this](bool on) { Edit([&](Block& block) { block.zoom = on; }); }});
  AddChoice(page, "Hand", {"inspect.hand", &Block::hand, {Block::Fit, Block::Real}});
  if (thing.Info()) CreatorUI::Hint(page, "inspect.withInfo");
  Factory::FillWidth(CreatorUI::Button(page, "inspect.try", ButtonVariant::Secondary, "visibility",
                                       {this,
                                        [this] {
                                          if (feature()) feature()->Try();
                                        }},
                                       ControlSize::Small, "inspect.try.tip"));
}

}  // namespace Quelt::Creator
