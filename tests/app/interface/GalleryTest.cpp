/*
 * Opens the gallery scene and walks through its pages as a user would. One test goes through
 * sizes, languages and pages and measures the labels; the other clicks the gallery's own switches
 * and checks that language, size, device and motion follow at once.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/gallery/Gallery.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltUiScale.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;

namespace {

// Every page in both languages, at the largest size as well: no key without a text, and no button that cuts its words.
TEST(GalleryPages, HaveRoomForTheirWords) {
  Stage stage(StartQuelt, std::string(Gallery::SceneName));
  stage.Frame();
  for (auto size : {QueltUiScale::Size::Normal, QueltUiScale::Size::Larger}) {
    QueltUiScale::Set(size);
    for (const char* language : {"en", "fr"}) {
      QueltLoc::SetLanguage(language);
      for (const Gallery::Page& page : Gallery::Pages()) {
        stage.Find("Sheet").parent()->Get<Gallery>()->Open(page.name);
        stage.Run(0.1);
        for (Label* label : stage.Find("Gallery").AllBelow<Label>(false)) {
          // A key that has no text in the language is shown as it is, so it would still begin with
          // "gallery.".
          EXPECT_FALSE(label->text().starts_with("gallery.")) << label->text();
          auto* button = label->node().Above<QueltButton>();
          // Other labels may wrap or be cut; just the one that a button names as its own must fit.
          if (!button || button->label.Get() != label) continue;
          // Half a unit is left for rounding.
          EXPECT_LE(label->Preferred().x, label->box().width() + 0.5f)
              << language << " " << QueltUiScale::Factor() << " " << label->text();
        }
      }
    }
  }
}

TEST(GalleryPages, ChangeHowEverythingLooksWhileTheyRun) {
  Stage stage(StartQuelt, std::string(Gallery::SceneName));
  stage.Run(0.3);
  stage.Click("Language/Français");
  EXPECT_EQ(QueltLoc::Language(), "fr");
  stage.Click("Size/130%");
  EXPECT_FLOAT_EQ(QueltUiScale::Factor(), 1.3f);
  stage.Click("Device/phone");
  EXPECT_TRUE(DeviceManager::IsMobile());
  stage.Click("Still");
  EXPECT_TRUE(QueltMotion::Reduced());
  stage.Click("Rail/messages");
  // The toast layer must appear even though motion was reduced a moment ago.
  stage.Click("Try toast.success");
  stage.Run(0.1);
  EXPECT_TRUE(stage.Has("QueltToasts"));
}

}  // namespace
