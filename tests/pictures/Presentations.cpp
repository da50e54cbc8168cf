// Title cards, subtitles and a phone call, as people who play see them.
#include "app/activity/present/QueltCalls.h"
#include "app/activity/stage/PresentStage.h"
#include "engine/device/Device.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/PlanetsLesson.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::Creator;

namespace {

// All three texts go in under "en" only, and an empty string is still set: the centre card passes
// "" for over.
CardDef Card(const char* style, const char* over, const char* title, const char* sub) {
  CardDef card;
  card.style = style;
  card.over.Set("en", over);
  card.title.Set("en", title);
  card.sub.Set("en", sub);
  return card;
}

// The desktop and phone pictures share these steps. The visitor must already be in the studio, and
// device ends each file name, so that one run does not overwrite the other: "" gives
// present-chapter, "-phone" gives present-chapter-phone.
void ShowAll(Visitor& mila, const std::string& device) {
  PresentStage& stage = PresentStage::Get();
  stage.ShowCard(Card(CardDef::Chapter, "Tonight", "The eight planets", "We open in twenty minutes."), 10);
  Picture::Save(mila, "present-chapter" + device, 0.6);
  stage.ShowCard(Card(CardDef::Centre, "", "Eight?", "Look up, and count."), 10, true);
  Picture::Save(mila, "present-centre" + device, 0.6);
  // This card and the subtitle belong in one picture, so both stay up until it is saved.
  stage.ShowCard(Card(CardDef::Lower, "Gardener", "Hugo Marchand", "Waters the tomatoes"), 10);
  stage.Subtitle(Quelt::UI::QueltLoc::Get("present.narrator"), {1, 0.82f, 0.4f, 1},
                 "Nobody wins. So the model stays, and says where it lies.", 20);
  Picture::Save(mila, "present-lower" + device, 0.6);
  // Both are taken away, with a second to go, before the call comes up in a picture of its own.
  stage.HideCard();
  stage.ClearSubtitle();
  mila.Run(1);
  NarrationLine line;
  line.id = "n";
  line.text.Set("en", "You found my three. Not bad.");
  QueltPresent::Change([&](PresentBlock& pieces) { pieces.lines.push_back(line); });
  // The call below names its line by the id "n", so the line has to be found among the pieces
  // first. The wait gives up after 10 seconds.
  mila.Until([] { return QueltPresent::Pieces().Line("n"); }, 10);
  // The result of the call is dropped; the next line watches the stage for its node instead.
  QueltCalls::Call("V.", {"n"}, {}, false).Forget();
  mila.Until([&] { return mila.stage.Has("QueltCall"); }, 10);
  Picture::Save(mila, "present-call" + device, 0.6);
  // Without an Answer button there is nothing to press, and the answered picture is left out.
  if (!mila.stage.Has("Answer")) return;
  mila.stage.Find("Answer").Get<Button>()->Press();
  Picture::Save(mila, "present-call-answered" + device, 0.6);
}

}  // namespace

PICTURE("present") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (mila.EnterStudio()) ShowAll(mila, "");
}

PICTURE("present-phone") {
  Visitor mila;
  Picture::SetSize({1200, 540});
  Picture::OnDevice(true);
  if (mila.EnterStudio()) ShowAll(mila, "-phone");
}

PICTURE("present-headset") {
  Wearer mila;
  Picture::SetSize({1280, 720});
  mila.headset.ShowEyes(900, 900);
  mila.Run(1);
  // The device is set to VR before the studio is entered, so that the studio finds it there when
  // it starts.
  mila.stage.Add("Device").Add<DeviceManager>([](DeviceManager& device) { device.myDevice = DeviceManager::VR; });
  if (!mila.EnterStudio() || !mila.Appear()) return;
  // These pictures are read from the headset's own picture 0, after 0.6 seconds for the change to
  // show. The name "chapter" becomes present-chapter-headset.png.
  const auto save = [&](const char* name) {
    mila.Run(0.6);
    Device::Read(*mila.headset.picture(0)).SavePng(Picture::Path(std::string("present-") + name + "-headset.png"));
  };
  PresentStage::Get().ShowCard(Card(CardDef::Chapter, "Tonight", "The eight planets", "We open in twenty minutes."),
                               10);
  save("chapter");
  PresentStage::Get().ShowCard(Card(CardDef::Lower, "Gardener", "Hugo Marchand", "Waters the tomatoes"), 10);
  PresentStage::Get().Subtitle(Quelt::UI::QueltLoc::Get("present.narrator"), {1, 0.82f, 0.4f, 1},
                               "So the model stays, and says where it lies.", 20);
  save("lower");
  // No line ids are given here, so no narration has to be added first as in ShowAll.
  QueltCalls::Call("V.", {}, {}, false).Forget();
  mila.Run(1);
  save("call");
}

// Somebody phones in the lesson, and its last card.
PICTURE("present-lesson") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  PlanetsLesson lesson{mila};
  if (!lesson.Enter() || !lesson.GoTo(6)) return;
  mila.Until([&] { return mila.stage.Has("QueltCall"); }, 20);
  Picture::Save(mila, "present-lesson-call", 0.6);
  if (mila.stage.Has("Answer")) mila.stage.Click("Answer");
  // Answered or not, the call must be gone before the lesson moves to its last card; this waits up
  // to 40 seconds for it.
  mila.Until([&] { return !mila.stage.Has("QueltCall"); }, 40);
  if (!lesson.GoTo(12) || !lesson.WaitUntil(51)) return;
  mila.Until([] { return PresentStage::HasScreen(); }, 5);
  Picture::Save(mila, "present-lesson-next", 0.6);
  mila.GoHome();
}
