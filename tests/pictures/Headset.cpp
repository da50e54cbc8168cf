/*
 * Takes pictures through the eyes of a headset wearer in the Studio, in the lounge and at a text
 * field, and one strip of a wearer as seen by a visitor without a headset. A block makes its own
 * person, gets them to the place and then writes poses straight into the simulated headset or
 * moves the rig before SaveEyes is called. Poses stay as written until the next write, so the
 * order of pictures within a block matters. Where a needed state is not reached, the block returns
 * early and its remaining pictures are not made.
 */
#include "app/activity/inspect/QueltInspect.h"
#include "app/activity/inspect/QueltInspectCopy.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/activity/results/ScoreHost.h"
#include "app/classroom/boards/WhiteboardPen.h"
#include "app/classroom/boards/WhiteboardPenTray.h"
#include "app/home/lounge/QueltLounge.h"
#include "app/home/lounge/QueltLoungeAvatar.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/sharing/DeepLinkRouter.h"
#include "app/network/Multiplayer.h"
#include "app/people/arriving/Stroller.h"
#include "app/people/headset/QueltVirtualKeyboard.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "engine/interface/controls/TextField.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Eyes.h"
#include "tests/support/app/BoardAhead.h"
#include "tests/support/app/Meanwhile.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::UI;

// What somebody sees who wears a headset, with both eyes.
PICTURE("headset") {
  Wearer mila;
  Picture::SetSize({1280, 720});
  SaveEyes(mila, "home");
  // Appear is not tried if entering failed. The picture of the stage under its own name shows how
  // far things got, instead of leaving nothing behind.
  if (!mila.EnterStudio() || !mila.Appear()) return Picture::Save(mila.stage, "headset-stuck");
  mila.Rig().TeleportTo({1.9f, 0, -0.55f}, 278);
  mila.Run(1);
  SaveEyes(mila, "room");
  // Down at oneself, hands before the chest.
  mila.headset.now.head.rotation = Quaternion::Euler({50, 0, 0});
  SaveEyes(mila, "body");
  // The pose persists between pictures, so without this the question and the menus would still be
  // seen with the head bent down by 50 degrees.
  mila.headset.now.head.rotation = {};
  // Nobody answers here: Forget lets go of the pending result, and Close below takes the question
  // away once its picture is made.
  QueltPopup::Ask({.title = QueltLoc::Get("gallery.popup.delete"),
                   .message = QueltLoc::Get("gallery.popup.delete.about"),
                   .confirm = QueltLoc::Get("gallery.delete"),
                   .cancel = QueltLoc::Get("common.cancel")})
      .Forget();
  SaveEyes(mila, "question");
  QueltPopup::Close();
  QueltWristMenu::Instance->Show(QueltWristMenu::Shown::Front);
  // Raised while the wrist menu is open, so that one picture holds both.
  QueltToasts::ShowKey("seats.made", ToastKind::Success, 1.8f);
  SaveEyes(mila, "menu");
  QueltWristMenu::Instance->ShowLeading(true);
  SaveEyes(mila, "menu-leading");
  QueltWristMenu::Instance->Show(QueltWristMenu::Shown::Closed);
  Quelt::Creator::ScoreHost::Open();  // it takes the whole panel
  SaveEyes(mila, "class");
  Quelt::Creator::ScoreHost::Close();
  // As at a watch.
  Controller& left = mila.headset.hand(Hand::Left);
  // Slightly left of the middle, 1.45 up and 0.42 ahead, then turned a quarter about the vertical
  // axis. The head was put back before, so the raised wrist is looked at with a level head.
  left.position = {-0.06f, 1.45f, 0.42f};
  left.rotation = Quaternion::Euler({0, 90, 0});
  SaveEyes(mila, "wrist");
}

// A copy of a globe, floating to them and in their hand.
PICTURE("headset-inspect") {
  using namespace Quelt::Creator;
  Wearer mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio() || !mila.Appear()) return;
  // The projection reads myName through the stored pointers, so the result is an iterator to a
  // pointer, hence the double dereference below.
  const auto globe = std::ranges::find(RuntimeMadeObject::All.Get(), "Globe", &RuntimeMadeObject::myName);
  if (globe == RuntimeMadeObject::All->end()) return;
  // The record may be empty, but it has to be written ahead of Begin, which works on the
  // QueltInspect found on this node.
  QueltRecords::Write(**globe, "inspect", Json::object());
  (*globe)->node().Need<ApiObjectGrabbable>().isGrabbable = false;
  const Vector3 there = (*globe)->node().position();
  // One unit from the globe along z and turned by 180 degrees, which looks back along -z at it.
  // Height comes from the floor, not from the globe.
  mila.Rig().TeleportTo({there.x, 0, there.z + 1}, 180);
  mila.Run(1);
  (*globe)->node().Get<QueltInspect>()->Begin();
  SaveEyes(mila, "inspect-offer");
  // There may be no copy after the offer. Then the block ends with the first picture alone.
  const QueltInspectCopy* copy = QueltInspectCopy::Current();
  if (!copy) return;
  const Vector3 at = copy->node().position();
  // The hand goes to the copy itself; the last point lies one unit back along the view, on the
  // wearer's side of it.
  mila.Reach(Hand::Right, at, at - mila.Rig().Head()->node().forward());
  // The grip closes after the reach, because a hand that closes elsewhere would have nothing to
  // hold.
  mila.headset.hand(Hand::Right).grip = 1;
  SaveEyes(mila, "inspect-held");
}

// A quiz that was opened with a board hangs there.
PICTURE("headset-quiz") {
  using namespace Quelt::Creator;
  Wearer mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio() || !mila.Appear()) return;
  mila.Rig().TeleportTo({1.9f, 0, -0.55f}, 278);
  mila.Run(1);
  // The board is placed by the viewer's eye, so this must follow the teleport and the run; earlier
  // it would be placed by the old view.
  Node& board = UseBoardAhead(mila.stage, *QueltViewer::Eye());
  // The lines below write into items[0], so they rely on a blank quiz coming with at least one
  // item.
  QuizDef quiz = QuizLibrary::Blank("Planets", QuizDef::Graded, "en");
  quiz.items[0].text.Set("en", "Which planet is the largest?");
  QuestionTypes::SetWords(quiz.items[0].data, "choices",
                          {QuestionTypes::Word("a", "en", "Jupiter", true), QuestionTypes::Word("b", "en", "Mars")});
  QueltQuizzes::Preview(quiz, "", "en");
  SaveEyes(mila, "quiz");
  QuizPlayer::Close();
  DestroyNow(board);  // what is left now is the program's
  SaveEyes(mila, "quiz-closed");
}

// Drawing on the Studio's board with a pen from its tray.
PICTURE("headset-pens") {
  Wearer mila;
  Picture::SetSize({1280, 720});
  // Mila comes in by a deep link here rather than by EnterStudio. The request is moved into
  // Submit, so it must be complete before that call.
  DeepLinkRequest request;
  request.rawUrl = "pictures:pens";
  request.action = DeepLinkRequest::OpenSceneAction;
  request.mode = DeepLinkRequest::QueltSpace;
  request.id = "Studio";
  request.preConfirmed = true;
  DeepLinkRouter::Instance().Submit(std::move(request));
  Quelt::Whiteboard::WhiteboardPenTray* tray = nullptr;
  // Both a condition and a search: a call looks the tray up afresh and stores it, so once this
  // returns true the captured pointer is set.
  const auto there = [&] {
    Node* node = Scenes::Find("QueltWhiteboardTray");
    tray = node ? node->Get<Quelt::Whiteboard::WhiteboardPenTray>() : nullptr;
    return tray != nullptr;
  };
  // The order matters: the tray is searched for after the Studio has been entered and Mila has
  // appeared. Below this line tray is not null.
  if (!mila.Accept([&] { return mila.In("studio"); }) || !mila.Appear() || !mila.Until(there)) return;
  const Quelt::Whiteboard::QueltWhiteboard& board = *tray->Board();
  const Vector3 out = board.Frame().facing, middle = board.ToWorld({0.5f, 0.5f});
  // Stands 0.55 in front of the board's middle, on the floor, and looks against the board's
  // facing. With out = (0, 0, 1) the angle is half a turn, so she looks along -z at the board.
  mila.Rig().TeleportTo({middle.x + out.x * 0.55f, 0, middle.z + out.z * 0.55f},
                        std::atan2(-out.x, -out.z) * ToDegrees);
  mila.Run(1);
  // Takes the third pen, so the tray must hold at least three.
  Node& pen = tray->Pens()[2]->node();
  mila.Reach(Hand::Right, pen.position() + out * 0.02f, pen.position());
  // Reaching and gripping are kept apart by a run, so that the open hand is at the pen before it
  // closes.
  mila.Run(0.2);
  mila.headset.hand(Hand::Right).grip = 1;
  mila.Run(0.2);
  constexpr float Tip = 0.11f;  // from the hand
  // Draws 41 points of an ellipse, up to 6.2 radians and so just short of a full turn. At i = 0
  // the point is (0.68, 0.5) on the board; at i = 20 the turn is 3.1 and the point about (0.48,
  // 0.507).
  for (int i = 0; i <= 40; ++i) {
    const float turn = static_cast<float>(i) / 40 * 6.2f;
    const Vector3 place = board.ToWorld({0.58f + std::cos(turn) * 0.1f, 0.5f + std::sin(turn) * 0.16f});
    // The hand stays 0.113 off the surface, which leaves the pen's tip 0.003 in front of it.
    mila.Reach(Hand::Right, place + out * (Tip + 0.003f), place);
    mila.Run(0.05);
  }
  SaveEyes(mila, "pens");
}

// Types into the first text field found below the active scene's roots, once the Search scene is
// there. The wait for that scene is limited to 10.
PICTURE("headset-keyboard") {
  Wearer mila;
  mila.Until([&] { return Scenes::Find("Search") != nullptr; }, 10);
  for (Node* root : Scenes::Active().roots()) {
    for (TextField* field : root->AllBelow<TextField>(false)) {
      field->StartTyping();
      field->SetText("Planets");
      // Returning leaves both loops, so just one field is typed into and one picture made.
      return SaveEyes(mila, "keyboard");
    }
  }
}

// Somebody with a headset, seen by somebody without one.
PICTURE("headset-others") {
  Visitor jonas("jonas");
  Picture::SetSize({1280, 720});
  if (!jonas.EnterStudio() || !jonas.Appear()) return;
  // She stands before whoever looks, and faces them.
  const Node& eye = *QueltViewer::Eye();
  // The view is flattened and brought back to length one, so that looking up or down neither lifts
  // her off the floor nor brings her nearer.
  const Vector3 ahead = Vector3{eye.forward().x, 0, eye.forward().z}.Unit();
  auto mila = Make<Stroller>("mila", 12);
  // Stands 1.1 ahead and 0.7 to the side: with ahead = (0, 0, 1) the cross product is (1, 0, 0),
  // so the offset is (0.7, 0, 1.1). The heading is ahead turned by half a turn.
  mila->pose = {.position = PlayerNetworkSetup::Instance->node().position() + ahead * 1.1f + Cross(Up, ahead) * 0.7f,
                .heading = std::atan2(-ahead.x, -ahead.z) * ToDegrees};
  std::vector<Pixels> moments;
  // Sets one pose, lets it travel while Jonas' program runs and keeps the picture for the strip.
  // The pose is made anew by emplace, so fields not set here fall back to their defaults instead
  // of keeping values from the last call.
  const auto show = [&](Vector3 left, Vector3 right, Quaternion head, float height, bool crouched) {
    Quelt::XR::RigPose& pose = mila->hands.emplace();
    pose.HeadPosition = {0, height, 0};
    pose.HeadRotation = head;
    pose.LeftPosition = left;
    pose.RightPosition = right;
    pose.RightRotation = Quaternion::Euler({-60, 0, 0});
    pose.LeftTracked = pose.RightTracked = true;
    pose.RightGrip = 1;
    pose.Crouched = crouched;
    mila->pose.position.x += 0.0001f;  // something new is said
    Meanwhile(jonas, [&] { mila->Pump(); }, 2.5);
    moments.push_back(Frames::Picture());
  };
  // She has a pose from the moment she follows the client, not just from the first call of show.
  mila->hands.emplace();
  mila->Follow(Multiplayer::Client());
  // Mila has no loop of her own, so the condition pumps her while it waits. The count is checked
  // too, because all_of is true for an empty list and would also be content with Jonas alone.
  jonas.Until([&] {
    mila->Pump();
    const auto& all = PlayerNetworkSetup::Live.Get();
    return all.size() == 2 && std::ranges::all_of(all, [](const auto& one) { return one->avatarLoaded; });
  });
  show({-0.3f, 1, 0.25f}, {0.35f, 1.6f, 0.3f}, Quaternion::Euler({0, 20, 0}), 1.6f, false);
  show({-0.2f, 1.3f, 0.5f}, {0.2f, 1.3f, 0.5f}, Quaternion::Euler({20, -30, 10}), 1.6f, false);
  show({-0.3f, 0.7f, 0.3f}, {0.3f, 0.7f, 0.35f}, {}, 1.1f, true);
  Picture::SaveStrip("headset-others.png", moments, 3);
}

// The hall between rooms: what one sees from where one arrives, and oneself in the mirror.
PICTURE("lounge") {
  Wearer mila;
  Picture::SetSize({1280, 720});
  QueltLounge::Create(mila.Rig());
  // IsShown is asked first, so Instance is not used before the lounge is there. The avatar is
  // waited for because the mirror has to show it.
  if (!mila.Until([] { return QueltLounge::IsShown() && QueltLounge::Instance->Avatar(); })) return;
  const struct {
    const char* name;
    Vector3 place;
    float yaw;
  } views[] = {{"arrival", {0, 0, -1.35f}, 180}, {"mirror", {1.3f, 0, -1.9f}, 116},  {"board", {-1.9f, 0, -1.6f}, 227},
               {"fire", {-0.6f, 0, 0.4f}, 73},   {"exhibit", {-2.9f, 0, 0.3f}, 245}, {"behind", {0, 0, -3}, 0}};
  for (const auto& view : views) {
    // The places in the table count from the lounge's floor. Taking off Below turns {0, 0, -1.35}
    // into {0, -Below, -1.35} in the world.
    mila.Rig().PutAt(view.place - Up * QueltLounge::Below, view.yaw);
    SaveEyes(mila, (std::string("lounge-") + view.name).c_str());
  }
}
