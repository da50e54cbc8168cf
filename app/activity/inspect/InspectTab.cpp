/*
 * Offers the close look as a role for objects and shows the page with its settings. The role
 * writes a default block onto the object; the page then changes that block one field at a time.
 * Role and page share QueltInspect::Kind, which ties them together.
 */
#include "app/activity/inspect/InspectTab.h"

#include "app/activity/inspect/QueltInspectView.h"
#include "app/interface/panels/BelowField.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/ObjectKind.h"
#include "app/making/panels/QueltObjectRoles.h"

namespace Quelt::Creator {

using Kind = UI::QueltObjectKinds::Kind;

namespace {

// Only loose things of these four kinds qualify: what belongs to the surroundings is out, and so
// are records that stand alone.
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
                                // An object that already has the feature keeps its settings;
                                // without this test the defaults would overwrite them. It counts
                                // as done either way.
                                if (!object.node().Get<QueltInspect>())
                                  QueltRecords::Write(object, QueltInspect::Kind,
                                                      Record::ToTree(InspectBlock(), Record::Blocks));
                                done(true);
                              }});
}

// Each row reads from the block as it is now and writes back just its own field, so the others
// stay as they were.
void InspectTab::Show(Node& page, QueltInspect& thing) {
  using Block = InspectBlock;
  const Block& block = thing.block();
  CreatorUI::Hint(page, "parts.inspect.hint");
  if (thing.Info()) CreatorUI::Hint(page, "inspect.withInfo");
  FormRows::WordButtons(page, "inspect.open", {Block::Prompt, Block::Press}, block.open, Sets(&Block::open));
  FormRows::WordButtons(page, "inspect.turn", {Block::Free, Block::Around, Block::Front}, block.turn,
                        Sets(&Block::turn));
  CreatorUI::SwitchRow(page, "inspect.zoom", "inspect.zoom.hint", block.zoom,
                       {this, [this](bool on) { Edit([&](Block& changed) { changed.zoom = on; }); }});
  FormRows::WordButtons(page, "inspect.hand", {Block::Fit, Block::Real}, block.hand, Sets(&Block::hand));
  CreatorUI::Button(AmongFields(page, LabelWidth), "inspect.try", ButtonVariant::Secondary, "visibility",
                    {this,
                     [this] {
                       // Asked for at the click instead of keeping the thing from above, which may
                       // be gone by then.
                       if (feature()) feature()->Try();
                     }},
                    ControlSize::Small, "inspect.try.tip");
}

}  // namespace Quelt::Creator
