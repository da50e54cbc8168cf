/*
 * Shoots how motions are chosen, read from a file and adjusted, and how a talking character is
 * made. Two of the pictures start the app on a bare stage, and the one of the library needs a
 * visitor. Each goes through the interface by clicks on named nodes, with frames run in between so
 * that what a click opens is there for the next step.
 */
#include "app/Start.h"
#include "app/activity/motions/MotionPicker.h"
#include "app/activity/motions/MotionsSection.h"
#include "app/activity/motions/files/MotionUpload.h"
#include "app/activity/talkers/NPC_UI_Manager.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/CreatorUI.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/Fixture.h"
#include "tests/support/app/SmallWeb.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

// Choosing a motion, with somebody who shows it.
PICTURE("motions") {
  for (const char* language : {"en", "fr"}) {
    Stage stage(StartQuelt);
    Picture::OnDevice(false);
    Picture::SetSize({1280, 720});
    Quelt::UI::QueltLoc::SetLanguage(language);
    stage.Run(0.1);
    Box& row = CreatorUI::Row(CreatorUI::Canvas("Panel").node(), "Field", 0, 40);
    // Anchor and pivot are the upper left corner, so the row lies 200 to the right of it and 100
    // below.
    row.SetAnchors({0, 1}).SetPivot({0, 1}).SetAnchoredPosition({200, -100}).SetSize({240, 40});
    Box& field = MotionPicker::Field(row, {.category = "gestures", .chosen = "anim:thumbs_up", .orNone = true});
    stage.Run(0.1);
    stage.Click(field.node());
    stage.Run(4);
    Picture::Save(stage, std::string("motions-picker-") + language);
    stage.Click("Picker/Panel/Last/Row");
    stage.Run(0.5);
    Picture::Save(stage, std::string("motions-from-file-") + language);
    const Task<> read = MotionPicker::Upload()->Read(Fixture("../assets/catalogue/motions/star_jump.fbx"));
    // The task goes on while the stage runs frames; the wait ends when it is done or after 30
    // seconds.
    SmallWeb::Until(stage, [&] { return read.Done(); }, 30);
    stage.Run(2);
    Picture::Save(stage, std::string("motions-from-file-read-") + language);
  }
}

// The motions of the library, and one that is adjusted.
PICTURE("library-motions") {
  Visitor mila;
  Picture::OnDevice(false);
  Picture::SetSize({1280, 720});
  QueltLibrary::Open("animations");
  mila.Run(3);
  Picture::Save(mila.stage, "library-motions");
  // The cast checks nothing: the section found under this name has to be a MotionsSection.
  static_cast<MotionsSection*>(QueltLibrary::Find("animations"))->Open("anim:come_here");
  mila.stage.Run(0.5);
  mila.stage.Click("motions.adjust");
  mila.Until([&] { return mila.stage.Has("Timeline"); });
  mila.Run(3);
  Picture::Save(mila.stage, "library-motions-one");
}

// Making somebody who talks: the look, then the words.
PICTURE("talkers") {
  Stage stage(StartQuelt);
  Picture::OnDevice(false);
  Picture::SetSize({1280, 720});
  stage.Run(0.1);
  NPC_UI_Manager::OnOpenMenu();
  stage.Run(0.5);
  stage.Click("Look2");
  stage.Run(3);
  Picture::Save(stage, "talkers-look");
  // Chosen by its place and not by a name, so the order of the footer's children matters here.
  stage.Click(*stage.Find("NpcLookPicker/Footer").children()[0]);
  stage.Run(0.5);
  Picture::InSight(stage, "Message/Field");
  stage.TypeInto("Message/Field", "Welcome aboard!");
  Picture::InSight(stage, "Play");
  stage.Click("Play");
  stage.Run(1);
  Picture::Save(stage, "talkers-words");
  NPC_UI_Manager::OnCloseMenu();
}
