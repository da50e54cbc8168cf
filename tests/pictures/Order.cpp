#include "app/interface/kit/QueltLoc.h"
#include "app/network/Multiplayer.h"
#include "app/order/AdminstrateRoom.h"
#include "app/people/arriving/Stroller.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Meanwhile.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;

static void KeepOrder(bool phone) {
  const std::string end = phone ? "-phone" : "";
  Visitor mila;
  Picture::SetSize(phone ? Vector2{2400, 1080} : Vector2{1920, 1080});
  if (phone) QueltLoc::SetLanguage("fr");
  if (!mila.EnterStudio()) return;
  std::vector<Own<Stroller>> others;
  for (const char* name : {"jonas", "Anne-Sophie de Montmorency-Bouteville"}) {
    others.push_back(Make<Stroller>(name, 12));
    others.back()->pose.position = {1.5f * static_cast<float>(others.size()) - 2, 0, 0.5f};
    others.back()->Follow(Multiplayer::Client());
  }
  const auto pass = [&](double seconds) {
    const auto goOn = [&] {
      for (const auto& other : others) other->Pump();
    };
    Meanwhile(mila, goOn, seconds);
  };
  pass(4);
  mila.stage.Click("ToolRail/Tools");
  pass(0.5);
  Picture::Press(mila, "ToolsCard/Scroll View/Viewport/Content/People");
  pass(2);
  mila.stage.Click("Person_jonas/Mute");
  pass(2);
  Picture::Save(mila.stage, "order-list" + end);
  mila.stage.Click("Everybody/admin.muteAll");
  pass(1);
  Picture::Save(mila.stage, "order-all-muted" + end);
  mila.stage.Click("Person_jonas/Ban");
  pass(1);
  Picture::Save(mila.stage, "order-ban" + end);
  // It stays away where they play with the account of the scene's owner: nobody sends that one out.
  constexpr char Cancel[] = "QueltPopup/Blocker/Panel/Buttons/CancelButton";
  if (mila.stage.Has(Cancel) && mila.stage.Find(Cancel).shown()) mila.stage.Click(Cancel);
  pass(0.5);
  AdminstrateRoom::Close();
  AdminstratedPlayer::Mine()->Tell(AdminstratedPlayer::Freeze, true);
  AdminstratedPlayer::Mine()->Tell(AdminstratedPlayer::Mute, true);
  pass(1);
  Picture::Save(mila.stage, "order-held" + end);
  AdminstratedPlayer::Mine()->Tell(AdminstratedPlayer::Freeze, false);  // who comes next is free
  AdminstratedPlayer::Mine()->Tell(AdminstratedPlayer::Mute, false);
  pass(1);
}

// Mila keeps order: the list of the people, the question before she sends somebody out, and what she sees when she is
// held still herself.
PICTURE("order") {
  for (bool phone : {false, true}) KeepOrder(phone);
}
