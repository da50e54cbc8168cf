/*
 * Leads a visitor through a lesson about planets and takes pictures on the way. GoTo jumps to a
 * numbered step, WaitUntil lets a step go on to a given moment, and Stand and Show place the
 * visitor and shoot. Most steps are reached by jumping, but the night comes by pulling the lever
 * in step 11, after which Reaches(12) has to follow. Waits for films, talk and calls keep one step
 * from running into the pictures of the next.
 */
#include <cstdio>

#include "app/activity/present/CutscenePlayer.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/PlanetsLesson.h"

using namespace Quelt::Creator;

namespace {

// In the axes of the studio's plan, in which the lesson is written.
void Stand(Visitor& visitor, double x, double y, double z, float heading) {
  PlayerMovement& player = *PlayerMovement::Instance();
  // The plan's x axis runs the other way: x = -3 in the lesson is 3 in the scene.
  player.changeMyPosition(Vector3(-x, y, z));
  player.node().SetRotation(Quaternion::Euler({0, heading, 0}));
  // The camera is turned along with the body, or the picture would show where the visitor looked
  // before.
  CameraOrbit::Current()->xDeg = heading;
  visitor.Run(1);
}

// Names become files with a common beginning: "03-garden" is saved as lesson-03-garden.png. The
// second spent here adds to whatever the caller has waited.
void Show(Visitor& visitor, const char* name) {
  visitor.Run(1);  // by then, cards have made way for what one reads there
  Picture::Shoot(std::string("lesson-") + name + ".png");
}

}  // namespace

// The eight planets, from the door to the night.
PICTURE("lesson") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  PlanetsLesson lesson{mila};
  if (!lesson.Enter()) return;
  QueltPointerMode::SetFreeCursor(true);
  Show(mila, "00-arrival");
  // The position becomes part of the name, so the first of the three is "00-way--1".
  for (const int x : {-1, 1, 3}) {  // to the bell, with a look at the signs
    Stand(mila, x, 0, 0.4, 310);
    Show(mila, ("00-way-" + std::to_string(x)).c_str());
  }
  lesson.GoTo(1);
  mila.Run(7);
  Show(mila, "01-film");
  lesson.WaitUntil(17);
  Show(mila, "02-ada");
  lesson.GoTo(2);
  mila.Run(4);
  Stand(mila, -3, 0, 7.6, 0);
  Show(mila, "03-garden");
  lesson.GoTo(3);
  // Two lines are spoken. The 1.5 seconds let each one begin: without them, the wait for silence
  // could end before anybody has said a word.
  for (int line = 0; line < 2; ++line) {  // who walks there has heard them
    mila.Run(1.5);
    mila.Until([] { return !Quelt::UI::ScreenPlaces::Talking(); }, 30);
  }
  // Balls go by their name in the language of the lesson, so both are kept here.
  struct {
    const char *english, *french, *name;
    double x, y, z;
  } balls[] = {{"Dark red ball", "Boule rouge sombre", "04-mars", -2.2, -0.36, 9.3},
               {"Large brown ball", "Grosse boule brune", "05-jupiter", -3.8, -0.36, 11.6},
               {"Blue ball", "Boule bleue", "06-neptune", -4.2, -0.36, 31.5}};
  for (auto& ball : balls) {
    Stand(mila, ball.x, ball.y, ball.z, 0);
    Show(mila, ball.name);
    // The French name is tried only if the English one fails. If neither works, this is printed
    // and the pictures go on.
    if (!lesson.CarryHome(ball.english) && !lesson.CarryHome(ball.french))
      std::printf("  %s can't be carried home\n", ball.english);
  }
  Stand(mila, 1.5, 0, 1.9, 0);
  Show(mila, "07-stands");
  Stand(mila, 0.6, 0, 6.6, 70);
  Show(mila, "07-terrace");
  lesson.GoTo(4);
  Stand(mila, 2, 0, 1.4, 240);
  mila.Run(3);
  Show(mila, "08-hugo");
  lesson.GoTo(5);
  Stand(mila, 1.5, 0, 0.3, 90);
  lesson.WaitUntil(21);
  Show(mila, "09-lie");
  Stand(mila, -4.5, 0, -0.85, 90);
  Show(mila, "09-lie-chosen");
  lesson.GoTo(6);
  lesson.WaitUntil(3);
  Show(mila, "10-truth");
  // The call comes by itself. It is shown ringing, then answered, and must be gone before the next
  // step begins.
  mila.Until([&] { return mila.stage.Has("QueltCall"); }, 40);
  Show(mila, "10-call");
  mila.stage.Click("Answer");
  mila.Run(2);
  Show(mila, "10-call-answered");
  mila.Until([&] { return !mila.stage.Has("QueltCall"); }, 60);
  lesson.GoTo(7);
  mila.Run(2);
  Show(mila, "11-up");
  lesson.GoTo(8);
  mila.Run(9);
  Show(mila, "12-vera");
  // The film has to end first, or it would still be on in the pictures of step 9.
  mila.Until([] { return CutscenePlayer::Watching().empty(); }, 60);
  lesson.GoTo(9);
  mila.Run(1);
  Show(mila, "13-sides");
  Stand(mila, -3.4, 0, 0.5, 90);
  Show(mila, "13-sides-chosen");
  lesson.GoTo(10);
  lesson.WaitUntil(14);
  Stand(mila, -2.4, 0, 2.4, 0);
  Show(mila, "14-visitors");
  PlanetsLesson::TalkTo("Emil");
  mila.Until([&] { return mila.stage.Has("Reply_q1.four"); }, 20);
  Show(mila, "15-question");
  mila.stage.Click("Reply_q1.four");
  mila.Run(1.5);
  Show(mila, "15-question-end");
  lesson.GoTo(11);
  Stand(mila, -1.4, 0, 1.6, 240);
  Show(mila, "16-lever");
  // The lever brings on step 12 here, as it does for people, so its film starts the way they see
  // it.
  PlanetsLesson::Control("Lever").Pressed();
  lesson.Reaches(12);
  mila.Run(5.5);
  Show(mila, "17-night");
  mila.Run(4);
  Show(mila, "18-all");
  lesson.WaitUntil(29);
  Show(mila, "19-garden-film");
  lesson.GoTo(13);
  mila.Run(1);
  Stand(mila, -3, 0, 8, 0);
  Show(mila, "20-garden");
  lesson.GoTo(14);
  mila.Run(5);
  Show(mila, "21-results");
  mila.GoHome();
}

// Where nobody is led, but everybody may go: by day, while planets are missing, and by night, once the doors are open.
PICTURE("around-the-lesson") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  PlanetsLesson lesson{mila};
  if (!lesson.Enter()) return;
  // Day comes first, at step 3. For the night, the lever is pulled at step 11 and the film runs
  // until the sky has changed, then step 13 follows.
  for (const bool night : {false, true}) {
    lesson.GoTo(night ? 11 : 3);
    if (night) {
      PlanetsLesson::Control("Lever").Pressed();
      lesson.Reaches(12);
      lesson.WaitUntil(16);  // until then, the sky changes
      lesson.GoTo(13);
    }
    mila.Until([] { return CutscenePlayer::Watching().empty(); }, 60);
    struct {
      const char* name;
      double x, y, z;
      float heading;
    } corners[] = {{"gallery", 3, 2.55, -2.5, 50},  {"screen", 4.6, 0, 2.2, 115}, {"sofa", -1.9, 0, -2.2, 330},
                   {"parasol", 4.8, 0, 7.6, 70},    {"hoop", -4.6, 0, 7, 250},    {"path", -1.4, -0.36, 12.5, 185},
                   {"bench", -2.2, -0.36, 31, 180}, {"lawn", 4, -0.36, 19, 140}};
    // Eight corners, each by day and by night, make sixteen pictures, such as lesson-day-sofa.png
    // and lesson-night-sofa.png.
    for (const auto& corner : corners) {
      Stand(mila, corner.x, corner.y, corner.z, corner.heading);
      mila.Run(1);
      Show(mila, (std::string(night ? "night-" : "day-") + corner.name).c_str());
    }
  }
  mila.GoHome();
}

// What only groups see, and the terrace once the doors are open.
PICTURE("group-in-the-lesson") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  PlanetsLesson lesson{mila};
  if (!lesson.Enter()) return;
  lesson.GoTo(3);
  mila.Until([] { return CutscenePlayer::Watching().empty(); }, 60);
  // Set by hand, as a single visitor has to pass for a group of two.
  PlanetsLesson::Value("people")->Set(2);
  PlanetsLesson::Value("lifted")->Set(0);
  Stand(mila, 2.2, 0, 1.5, 180);
  // Goes through a copy of the list, so that taking an item can't disturb the loop if the list
  // changes.
  for (QueltItem* one : std::vector(QueltItem::Present())) {
    if (PlanetsLesson::IsNamed(one->element().myName, "Large brown ball")) QueltItemRoom::Take(*one, false);
  }
  mila.Run(2);
  Show(mila, "22-shakes");
  QueltItemRoom::PutDownHand();
  mila.Run(2);
  Show(mila, "22-holds");
  // Also set by hand, to bring up the replies awaited below without carrying anything home.
  PlanetsLesson::Value("found")->Set(2);
  Stand(mila, -3, -0.36, 9.6, 0);
  mila.Until([&] { return mila.stage.Has("Reply_h.sun.hours"); }, 40);
  Show(mila, "22-sun");
  lesson.GoTo(6);
  PlanetsLesson::Value("clock")->Set(19);  // nobody calls
  PlanetsLesson::Control("Lock").EnterCode("458");
  Stand(mila, 0.8, 0, 1.1, 180);
  mila.Run(3);
  Show(mila, "22-wave");
  lesson.GoTo(11);
  PlanetsLesson::Control("Lever").Pressed();
  lesson.Reaches(12);
  lesson.WaitUntil(4);
  lesson.GoTo(13);
  mila.Until([] { return CutscenePlayer::Watching().empty(); }, 60);
  Stand(mila, -3, 0, 4.9, 320);
  mila.Run(8);
  Show(mila, "23-terrace");
  mila.GoHome();
}

// Each place of the cameras in its films, once for either choice of the people.
PICTURE("films-of-the-lesson") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  PlanetsLesson lesson{mila};
  if (!lesson.Enter()) return;
  // Pauses count from one picture to the next, and Show adds a second to each. For {2, 5}, the
  // pictures come about 3 and 9 seconds after the start, named open-1 and open-2.
  const auto watch = [&](const char* film, std::initializer_list<double> pauses) {
    int number = 0;
    for (const double pause : pauses) {
      mila.Run(pause);
      Show(mila, (std::string(film) + "-" + std::to_string(++number)).c_str());
    }
  };
  // The first round shows the films that are the same for both choices, and the one about
  // distances. The second repeats the way but only shoots the film about sizes.
  for (const bool sizes : {false, true}) {
    lesson.GoTo(1);
    if (!sizes) watch("open", {2, 5});
    lesson.GoTo(8);
    if (!sizes) watch("vera", {0.5, 3.5, 5, 9, 6, 5});
    lesson.GoTo(9);
    // Where the visitor stands is the choice: x = 3.4 for sizes, -3.4 for distances.
    Stand(mila, sizes ? 3.4 : -3.4, 0, 2.5, 0);
    lesson.GoTo(11);
    Stand(mila, 0.6, 0, 1, 210);
    PlanetsLesson::Control("Lever").Pressed();
    lesson.Reaches(12);
    if (!sizes) watch("sky", {0.1, 3, 4, 4});
    lesson.WaitUntil(18);
    if (sizes)
      watch("size", {1, 4, 4, 5, 6});
    else
      watch("dist", {1, 4, 7, 7, 3, 6});
    lesson.GoTo(14);
    mila.Run(2);
    mila.stage.Press(Key::Escape);
    // The second round needs the lesson to start over. If it can't, the loop ends and the visitor
    // still goes home.
    if (!lesson.BeginAgain()) break;
    mila.Run(1);
    mila.stage.Press(Key::Escape);
    mila.Run(3);
  }
  mila.GoHome();
}
