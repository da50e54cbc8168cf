#include "app/worlds/practical/BenchView.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/notices/MeantInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/InTheWay.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/MyFeet.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/room/places/CloseViewBack.h"
#include "app/worlds/practical/BenchHand.h"
#include "app/worlds/practical/BenchThings.h"
#include "app/worlds/practical/ProtocolBoard.h"
#include "app/worlds/practical/SDK_Chimie_Protocol.h"
#include "engine/interface/canvas/Canvas.h"

namespace {

constexpr Vector3 Middle{0.3f, BenchThings::Top, 2.2f};  // of the bench

void ShowSticks(bool shown) {
  if (PCPlayerUiManager* controls = PCPlayerUiManager::Instance.Get()) controls->enableAllAnalogs(shown);
}

}  // namespace

// On a phone, one leans over what stands there: tubes would be too small to tap, and the bar says what the board does.
Vector3 BenchView::Learner() {
  constexpr Vector3 Usual{0.3f, 0, 1.15f}, Leaning{0.19f, 0, 1.6f};
  return Quelt::UI::QueltPhoneSize::IsPhone() ? Leaning : Usual;
}

// Whoever sees a thing before the board needs both.
bool BenchView::IsUsed(const Node& thing) const {
  const SDK_Chimie_Protocol* protocol = SDK_Chimie_Protocol::Current.Get();
  return IsClose() && protocol && thing.IsBelow(protocol->node());
}

void BenchView::OnStart() {
  InTheWay::IsMeant->Add(this, &BenchView::IsUsed);
  Quelt::UI::MeantInRoom::Asked->Listen(this,
                                        [this](Quelt::UI::MeantInRoom& meant) { meant.isCloseWork |= IsClose(); });
  Node& place = node().AddChild("ToBench");
  place.SetPosition(Middle);
  place.Add<QueltInteractable>([this](QueltInteractable& made) {
    made.SetPrompt("practical.work", "science");
    made.height = 0.3f;
    made.highlight = false;
    made.first = true;  // whoever stands there may also want to use a machine, or to read on: with a click
    made.available = {this, [this](bool& may) { may = !IsClose() && !DeviceManager::IsHeadset(); }};
    made.Interacted.Listen(this, &BenchView::Begin);
  });
}

void BenchView::Begin() {
  constexpr float LooksDown = 6, LeansOver = 23;  // degrees: usually, the board has to be seen
  if (DeviceManager::IsHeadset()) return;
  ShowSticks(false);  // they would lie on what stands there
  if (IsClose()) return;
  PlayerMovement::Stand(Learner(), 0);
  if (CameraOrbit* eye = CameraOrbit::Current()) {
    eye->yDeg = Quelt::UI::QueltPhoneSize::IsPhone() ? LeansOver : LooksDown;
    usual_ = eye->DesiredDistance();
    eye->SetDesiredDistance(0);
  }
  back_ = CloseViewBack::Show({this, &BenchView::End}).node();
  QueltMoveLock::Hold(this);
}

void BenchView::End() {
  if (!IsClose()) return;
  Destroy(*std::exchange(back_, nullptr));
  QueltMoveLock::Drop(this);
  ShowSticks(true);
  if (CameraOrbit* eye = CameraOrbit::Current()) eye->SetDesiredDistance(usual_);
  if (BenchHand* hand = BenchHand::Here.Get()) hand->PutBack();
}

// Who leans over the bench sees only the foot of the board. Cut words help nobody, and the bar says what is to be done.
void BenchView::ShowBoard() const {
  const SDK_Chimie_Protocol* protocol = SDK_Chimie_Protocol::Current.Get();
  if (!protocol || !protocol->board) return;
  protocol->board->node().Get<Canvas>()->SetEnabled(!IsClose() || !Quelt::UI::QueltPhoneSize::IsPhone());
}

void BenchView::OnFrame() {
  constexpr float Moved = 1;  // metres, by somebody else
  const std::optional<Vector3> feet = MyFeet();
  if (IsClose() && (EditMode::IsOn() || (feet && Distance(*feet, Learner()) > Moved))) End();
  ShowBoard();
}
