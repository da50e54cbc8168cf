#include "app/interface/kit/QueltLoc.h"
#include "app/making/catalogue/QueltLibraryPage.h"
#include "app/making/library/QueltModelBrowser.h"
#include "engine/interface/controls/TextField.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;

// The catalogue, tab by tab, as makers of a space see it.
PICTURE("catalogue") {
  for (bool phone : {false, true}) {
    Visitor mila;
    Picture::OnDevice(phone);
    if (!mila.EnterStudio()) return;
    if (phone) QueltLoc::SetLanguage("fr");
    auto save = [&](const std::string& name, double seconds = 2) {
      mila.Until([] { return false; }, seconds);
      Picture::Shoot("catalogue-" + name + (phone ? "-phone" : "") + ".png");
    };
    QueltModelBrowser::Open("QueltCatalogue");
    save("models", 4);
    for (const char* tab :
         {"QueltLibrarySounds", "QueltLibraryPanoramas", "Effects", "ReadyMade", "Environements", "QueltModels"}) {
      if (!mila.stage.Has(tab)) continue;
      Picture::Press(mila, std::string("SubMenu/") + tab);
      save(tab, tab == std::string("Effects") ? 4 : 2);
    }
    Picture::Press(mila, "SubMenu/QueltLibrary");
    for (auto* page : Scenes::Active().top().AllBelow<QueltLibraryPage>(false)) {
      page->Picked("1");
      auto& search = *page->node().Below<TextField>();
      search.SetText("cha");  // a chair is found in both languages
      save("search", 1);
      search.SetText("xyz");
      save("nothing", 1);
      mila.stage.Click("Head/Share");
      save("share", 1);
      mila.stage.Press(Key::Escape);
    }
  }
}
