#include "app/Start.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/messages/QueltToasts.h"
#include "engine/interface/Screen.h"
#include "engine/interface/graphics/CanvasPicture.h"
#include "engine/render/Device.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

PICTURE("kit") {
  Stage stage(StartQuelt);
  Screen::Set({1920, 1080});
  Device::SetScreenSize(1920, 1080);
  Node& root = stage.Add("Kit");
  root.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
  Image& ground = Factory::Panel(root, "Ground", ColorRole::Background, 0);
  Factory::Stretch(ground.box());
  Factory::Column(ground.node(), 16, {48, 48, 48, 48});
  for (int role = 1; role <= 11; ++role) {
    Factory::Text(ground.node(), "Text", static_cast<TextRole>(role), "", "Welcome to the studio, 128 people: Ça va?");
  }
  Node& row = Factory::Rect(ground.node(), "Row");
  Factory::Row(row, 24, {}, Align::UpperLeft);
  for (float radius : {6.0f, 10.0f, 16.0f, 64.0f}) {
    Image& panel = Factory::Panel(row, "Panel", ColorRole::Surface, radius);
    Factory::Outline(panel.node(), "Outline", ColorRole::Border, radius);
    Factory::Size(panel.node(), 200, 128);
    Node& icon = Factory::Icon(panel.node(), "Icon", 0xE88A, 48, ColorRole::Accent);
    Factory::Stretch(*icon.Get<Box>());
  }
  QueltToasts::Show("The scene is saved");
  QueltToasts::Success("Marie has joined the room");
  QueltToasts::Warning("Your connection is slow. What you build is kept on this device until it is back, and sent then");
  QueltToasts::ShowAction("Three objects deleted", "delete", "Undo", Action<>([] {}));
  stage.Run(0.5);
  Device::SetTarget(Device::Screen());
  Device::Clear(Color{0, 0, 0, 1});
  DrawOverlays();
  Device::Read(Device::Screen()).SavePng(Picture::Path("kit.png"));
}
