/*
 * Photographs the window of one's own files while uploads run, then in a folder, at the root, by
 * type and with a search that finds nothing, on a desktop in English and a phone in French. The
 * same mixed files are queued twice, for a folder and for the root, and the window then goes from
 * place to place.
 */
#include "base/data/Files.h"

#include <filesystem>

#include "app/interface/kit/QueltLoc.h"
#include "app/making/library/QueltModelBrowser.h"
#include "app/making/library/QueltMyAssets.h"
#include "base/data/Assets.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;

namespace {

// A folder as people have them: names of all sorts, a film that is none, an empty picture.
std::vector<std::string> MixedFiles() {
  const std::string place = Files::Data() + "/mine/";
  std::vector<std::string> paths;
  auto add = [&](const std::string& name, const std::string& from) {
    // Only files that were really written or copied are listed for upload.
    if (from.empty() ? Files::Write(place + name, "") : Files::Copy(from, place + name)) paths.push_back(place + name);
  };
  const std::string pictures = Assets::Path("pictures") + "/";
  std::vector<std::string> samples;
  for (const std::string& name : Files::List(pictures)) {
    // The dot is needed below as well, where the ending is cut off at it: substr throws when rfind
    // finds none.
    if (name.find('.') != std::string::npos) samples.push_back(pictures + name);  // others are folders
  }
  const char* names[]{"Été à la mer – les enfants devant le grand phare de l’île aux oiseaux",
                      "صورة الفصل الدراسي الكبير في المدرسة الجديدة", "Plan", "L’atelier"};
  for (size_t i = 0; i < std::size(names) && !samples.empty(); ++i) {
    // Starts over when there are fewer samples than names: with three, the fourth name gets the
    // first sample again.
    const std::string& from = samples[i % samples.size()];
    add(names[i] + from.substr(from.rfind('.')), from);
  }
  Files::Write(place + "broken.mp4", "this is no film");
  paths.push_back(place + "broken.mp4");
  add("empty.png", "");
  return paths;
}

}  // namespace

PICTURE("files") {
  struct Screen {
    const char* name;
    Vector2 size;
    bool phone;
    const char* language;
  };
  for (const Screen& screen : {Screen{"", {1920, 1080}, false, "en"}, Screen{"-phone", {1200, 540}, true, "fr"}}) {
    Visitor mila;
    Picture::SetSize(screen.size);
    QueltLoc::SetLanguage(screen.language);
    if (!mila.EnterStudio()) return;
    Picture::Edit(mila);
    QueltMyAssets::Open();
    mila.Run(1);
    auto save = [&](const char* what) { Picture::Save(mila.stage, std::string("files-") + what + screen.name); };
    save("first");
    AssetUploads::Add(MixedFiles(), "Été/2026");
    AssetUploads::Add(MixedFiles(), "");
    // Kept short, like the wait after Go, to catch the uploads under way.
    mila.Run(0.05);
    QueltMyAssets::live->Go(AssetPlace::At("Été/2026"));
    mila.Run(0.1);
    save("sending");
    mila.Until([] { return !AssetUploads::Sending(); });
    mila.Run(5);
    save("folder");
    QueltMyAssets::live->Go(AssetPlace::Root());
    mila.Run(1);
    save("root");
    QueltMyAssets::live->Go(AssetPlace::TypeOf(QueltObjectKinds::Kind::Image));
    mila.Run(2);
    save("pictures");
    // Matches none of the names made above.
    QueltMyAssets::live->node().Below<TextField>()->SetText("zzz");
    mila.Run(1);
    save("nothing");
  }
}
