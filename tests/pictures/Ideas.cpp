#include "app/making/templates/HowItStarts.h"
#include "app/making/templates/QueltRecipes.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

// Ready-made activities, an escape room as it stands there, and how a quiz starts; on a phone in French.
PICTURE("ideas") {
  for (const bool phone : {false, true}) {
    Visitor mila;
    Picture::OnDevice(mila.stage, phone);
    Picture::SetSize(phone ? Vector2{844, 390} : Vector2{1280, 720});
    const std::string end = phone ? "-phone" : "";
    if (!mila.EnterStudio() || !mila.Appear()) return;
    Quelt::UI::QueltLoc::SetLanguage(phone ? "fr" : "en");
    Picture::Edit(mila);
    mila.Run(1);
    QueltRecipes::Open();
    mila.Run(0.6);
    Picture::Save(mila.stage, "ideas" + end);
    if (!phone) {
      mila.stage.Click("Idea_escape");
      Node& window = mila.stage.Find("QueltRecipesUI");
      mila.Until([&] { return window.Find("check.go"); });
      mila.Run(0.5);
      Picture::Save(mila.stage, "ideas-made");
      QueltRecipes::Close();
      mila.Run(1);
      Picture::Save(mila.stage, "ideas-escape");
    }
    QueltRecipes::Close();
    HowItStarts::Open({.titleKey = "start.quiz.title", .name = "Planets"});
    mila.Run(0.6);
    Picture::Save(mila.stage, "ideas-start" + end);
  }
}
