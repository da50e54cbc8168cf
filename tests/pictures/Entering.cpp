/*
 * Photographs the way into a space: the loading cover at its stages, the questions before a
 * download or a joining, and the path from a scene's row to its room. The first two series set the
 * states by hand, so that they can be held still for a picture; the last one starts scenes through
 * their rows and ends by really entering the studio. What one picture opened is closed or hidden
 * before the next is set up.
 */
#include "app/Start.h"
#include "app/home/lists/QueltJoinPrompt.h"
#include "app/home/lists/QueltSpaceManager.h"
#include "app/home/lists/spaces/QueltSpaceCatalog.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/cover/QueltLoadingHomeWatch.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/network/QueltPhotonAuth.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;

namespace {

void SaveEntering(Stage& stage, const std::string& name) { Picture::Save(stage, "entering-" + name); }

}  // namespace

PICTURE("entering-cover") {
  struct Screenful {
    const char* name;
    Vector2 size;
    const char* language;
  };
  for (auto [name, size, language] :
       {Screenful{"", {1280, 720}, "en"}, {"-large", {2560, 1440}, "en"}, {"-phone", {2400, 1080}, "fr"}}) {
    // A new stage for each screen, so that no cover or progress is left over from the one before.
    Stage stage(StartQuelt);
    Picture::SetSize(size);
    QueltLoc::SetLanguage(language);
    QueltLoadingHomeWatch::Reach();
    QueltLoadingCover::Show("loading.connecting");
    SaveEntering(stage, std::string("joining") + name);
    QueltLoadingCover::Say("loading.downloading");
    QueltLoadingCover::Downloading(0.62f);
    SaveEntering(stage, std::string("downloading") + name);
    // The status is written straight onto the cover, as if 312 of 1000 things had been set up.
    QueltLoadingCover::Screen()->status->SetText(QueltLoc::Get("world.spawning", {312, 1000}));
    QueltLoadingCover::Assembling(0.22f);
    SaveEntering(stage, std::string("setting-up") + name);
  }
}

// A ready-made space that this device lacks: the question, and how far it is. What was once a phone stays one.
PICTURE("entering-download") {
  for (const char* language : {"fr", "en"}) {
    Visitor mila;
    mila.stage.Click("Tabs/WorldsPanel");
    QueltSpaceManager& screen = *QueltSpaceManager::instance.Get();
    // The list of spaces must be ready, as the smaller variant below borrows the picture of its
    // first entry.
    mila.Until([&] { return screen.spacesReady; });
    // The comparison with a std::string compares letters; two plain pointers would compare
    // addresses.
    const bool wide = language == std::string("fr");
    Picture::SetSize(wide ? Vector2{2400, 1080} : Vector2{1280, 720});
    QueltLoc::SetLanguage(language);
    std::string name = wide ? "The harbour of Marseille with everything that floats in it" : "The harbour",
                ending = std::string("-") + language;
    // Shifting by 20 multiplies by 1024 twice, so this is 312 MiB, or 327,155,712 bytes.
    screen.downloader->SetConfrimDownloadMessage({name}, 312 << 20);
    screen.confirmDownloadMenu->SetActive(true);
    SaveEntering(mila.stage, "download-question" + ending);
    screen.confirmDownloadMenu->SetActive(false);
    // This takes a percentage, from 0 to 100, while the cover's Downloading is given a share such
    // as 0.62.
    screen.downloader->SetPercentage(312 << 20, 41.7f);
    screen.downloadMenu->SetActive(true);
    SaveEntering(mila.stage, "download" + ending);
    screen.downloadMenu->SetActive(false);

    auto space = Make<QueltSpaceScene>();
    space->queltSceneName = name;
    space->isDlc = wide;
    // In French the space has no picture and a very long name, in English a picture and a short
    // one, so both layouts are seen.
    if (!wide) space->queltImage = QueltSpaceCatalog::Instance().Spaces().front()->queltImage;
    // The answer leads nowhere: the prompt is there to be photographed and is closed with Escape.
    QueltJoinPrompt::Show(space, [] {});
    SaveEntering(mila.stage, "join" + ending);
    mila.stage.Press(Key::Escape);
    mila.stage.Run(1);
  }
}

// From the click on a scene to its room, with what can come between.
PICTURE("entering-way") {
  for (const char* language : {"fr", "en"}) {
    Visitor mila;
    Picture::SetSize(language == std::string("fr") ? Vector2{2400, 1080} : Vector2{1280, 720});
    QueltLoc::SetLanguage(language);
    std::string ending = std::string("-") + language;
    // The changes below are made to this picture's own scene value: it is secured so that starting
    // it asks for a password, and has a long title to test the space for it.
    TPScene secret = mila.FindScene("Behind the door");
    secret.Secured = true;
    secret.Titre =
        "What everyone who works in the chemistry laboratory on the second floor should have done at least once before "
        "an accident happens";
    mila.Row(secret).startOnlineDirectly();
    SaveEntering(mila.stage, "password" + ending);
    QueltPrompt::Close();

    QueltLoadingCover::Show("loading.downloading");
    QueltLoadingCover::Downloading(0.41f);
    // The numbers agree with each other: 16.4 of 50 is 32.8 percent.
    QueltLoadingCover::Screen()->status->SetText(
        QueltLoc::Get("loading.progress", {17, 200, 32.8}) + "\n" +
        QueltLoc::Get("loading.size",
                      {QueltNumbers::Bytes(16.4 * 1024 * 1024), QueltNumbers::Bytes(50 * 1024 * 1024)}));
    SaveEntering(mila.stage, "files" + ending);
    QueltConnectionTrouble::BackToMenu("room.joinFailed.title", "room.joinFailed.body", "", false);
    SaveEntering(mila.stage, "failed" + ending);
    QueltPopup::Close();
    // The French round stops at the messages; the English one goes on into the room.
    if (language == std::string("fr")) continue;
    mila.Row(mila.FindScene("Morning in the studio")).startOnlineDirectly();
    // The question need not come: without it, its picture is left out and the arrival is still
    // awaited.
    if (mila.Until([] { return QueltPopup::IsOpen(); })) SaveEntering(mila.stage, "question");
    if (mila.Arrive()) SaveEntering(mila.stage, "studio");
  }
}
