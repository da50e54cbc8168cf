#include "app/interface/kit/QueltLoc.h"
#include "app/making/panels/QueltEditRail.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

// As a feature's panel looks that lists what there is.
class Sample final : public CreatorPanel {
 protected:
  void Build(Node& card) override {
    CreatorUI::Button(card, "gallery.publish", ButtonVariant::Primary, "add", {});
    CreatorUI::Hint(card, "gallery.modal.about");
  }
  std::vector<Entry> Entries() override {
    return {{"Reading corner", "box · voice", Color::Hex(0x22D3EE), true, {}},
            {"Stage", "circle", Color::Hex(0xFBBF24), false, {}},
            {"Garden gate", "gate · open", Color::Hex(0x34D399), false, {}}};
  }
};

}  // namespace

// The tools of a room that is being edited, and the panel of one of them.
PICTURE("tools") {
  for (bool phone : {false, true}) {
    Visitor mila;
    Picture::OnDevice(mila.stage, phone);
    if (!mila.EnterStudio()) return;
    mila.Appear();
    Picture::Edit(mila);
    QueltEditRail::Add<Sample>({.id = "zones",
                                .group = RoomTool::Group::Places,
                                .order = 2,
                                .icon = "grid_view",
                                .label = "zones.panel.title"});
    const std::string name = phone ? "tools-phone" : "tools";
    mila.Until([] { return false; }, 1);
    mila.stage.Click("ToolRail/Creator_tools");
    mila.Until([] { return false; }, 0.8);
    Frames::Picture().SavePng(Picture::Path(name + "-list.png"));
    mila.stage.Click("Tool_zones");
    mila.Until([] { return false; }, 0.8);
    Frames::Picture().SavePng(Picture::Path(name + "-panel.png"));
    mila.GoHome();
  }
}
