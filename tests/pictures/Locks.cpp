/*
 * Turns one globe into a keypad, a dial, a slider and a thing to inspect, and saves each, first on
 * a desktop, then on a phone. Every round writes a block of settings to the globe, waits, opens
 * its panel, and closes it again before the next block is written.
 */
#include "app/activity/controls/ControlPanels.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/inspect/QueltInspect.h"
#include "app/activity/inspect/QueltInspectView.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

// The globe of the studio with a lock, with a dial, and seen from near.
PICTURE("locks") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio() || !mila.Appear()) return;
  const auto globe = std::ranges::find(RuntimeMadeObject::All.Get(), "Globe", &RuntimeMadeObject::myName);
  if (globe == RuntimeMadeObject::All->end()) return;
  // The half second lets the globe take on its new block before anybody asks for the component
  // that belongs to it.
  const auto become = [&](const char* kind, const char* block) {
    QueltRecords::Write(**globe, kind, ReadJson(block).OrDefault());
    mila.Run(0.5);
  };
  const std::pair<const char*, const char*> panels[]{
      {"keypad", R"({"kind":"keypad","label":{"en":"Vault"},"keypad":{"length":4}})"},
      {"dial", R"({"kind":"dial","label":{"en":"Heating"},"dial":{"from":10,"to":30,"unit":"°C","start":21}})"},
      {"slider", R"({"kind":"dial","label":{"en":"Light"},"dial":{"to":100,"unit":"%","style":"slider","start":40}})"}};
  for (bool phone : {false, true}) {
    if (phone) Picture::SetSize({1200, 540});
    Picture::OnDevice(phone);
    const std::string device = phone ? "-phone" : "";
    for (const auto& [name, block] : panels) {
      become("control", block);
      QueltControl& control = *(*globe)->node().Get<QueltControl>();
      // The slider is a dial with another style, so its block opens the dial's panel too.
      control.block().kind == ControlBlock::Keypad ? ControlPanels::Keypad(control) : ControlPanels::Dial(control);
      mila.Run(0.6);
      // Two digits of the keypad's four, so it is shown half filled.
      mila.stage.Type("45");
      Picture::Save(mila.stage, std::string("locks-") + name + device);
      mila.stage.Press(Key::Escape);
      mila.Run(0.4);
    }
    // The text to read is written first, then the globe is made a thing to inspect.
    become("info", R"({"title":{"en":"The globe of 1905"},"text":{"en":"Some countries have other names now."}})");
    become("inspect", "{}");
    (*globe)->node().Get<QueltInspect>()->Begin();
    mila.Run(1);
    Picture::Save(mila.stage, "inspect" + device);
    QueltInspectView::Close(true);
  }
}
