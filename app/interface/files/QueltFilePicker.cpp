/*
 * Turns a wish to open, read or save files into one FileDialog, and wraps the caller's callbacks
 * so that reading and writing wait for the user's choice. Opening and saving both go through
 * Allowed first, which tries the known folders and ends the request as a cancel if none can be
 * listed. Those folders come from the desktop's own settings, with the usual names below the home
 * folder as a fallback.
 */
#include "app/interface/files/QueltFilePicker.h"

#include <cstdlib>
#include <filesystem>

#include "app/interface/files/FileDialog.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/data/Assets.h"
#include "base/data/Files.h"

namespace fs = std::filesystem;

namespace Quelt::UI {

namespace {

// Empty when HOME is not set. UserFolder and Places both take an empty path to mean that there is
// no such folder.
std::string Home() {
  const char* home = std::getenv("HOME");
  return home ? home : "";
}

// The desktop's name of a folder, from lines like XDG_MUSIC_DIR="$HOME/Musique".
std::string UserFolder(std::string_view kind, std::string_view usual) {
  std::string home = Home();
  if (home.empty()) return "";
  const char* settings = std::getenv("XDG_CONFIG_HOME");
  // An empty XDG_CONFIG_HOME counts as unset; the list is then looked for in .config below the
  // home folder.
  std::string list = (settings && *settings ? std::string(settings) : home + "/.config") + "/user-dirs.dirs";
  std::string start = "XDG_" + std::string(kind) + "_DIR=";
  for (const std::string& line : Text::Lines(Files::Exists(list) ? Files::Read(list).value_or("") : "")) {
    // With HOME=/home/a the line for MUSIC loses the 14 characters of XDG_MUSIC_DIR= and then its
    // quotes, which leaves $HOME/Musique and so /home/a/Musique. A line that starts with # does
    // not match.
    if (line.starts_with(start)) return Text::Replace(Text::Trim(line.substr(start.size()), "\""), "$HOME", home);
  }
  // Nothing here checks that the folder exists; Places does so for its own list.
  return home + "/" + std::string(usual);
}

// If the system shows this program no files at all, an empty window would explain nothing.
bool Allowed(const Action<>& dropped) {
  // Opening the iterator is what asks for the contents: a folder can be known to exist and still
  // refuse to be listed. An empty folder gives no error and counts as readable.
  auto readable = [](const QueltFilePicker::Place& place) {
    std::error_code error;
    fs::directory_iterator(place.path, error);
    return !error;
  };
  if (std::ranges::any_of(QueltFilePicker::Places(), readable)) return true;
  QueltPopup::Notify(QueltLoc::Get("picker.permission.title"), QueltLoc::Get("picker.permission.body"));
  // To the caller this is the same as a user who changed their mind, so that a request never
  // opened still gets its answer.
  dropped();
  return false;
}

void Open(bool multiple, std::string folder, QueltFilePicker::Extensions extensions,
          Action<const QueltFilePicker::Paths&> chosen, Action<> dropped) {
  // Has to come before the moves below, since it may still call `dropped`.
  if (!Allowed(dropped)) return;
  FileDialog::Open({.titleKey = "picker.title",
                    .buttonKey = "picker.select",
                    .folder = std::move(folder),
                    .extensions = std::move(extensions),
                    .multiple = multiple,
                    .chosen = std::move(chosen),
                    .dropped = std::move(dropped)});
}

}  // namespace

std::string QueltFilePicker::Documents() { return UserFolder("DOCUMENTS", "Documents"); }

std::vector<QueltFilePicker::Place> QueltFilePicker::Places() {
  std::vector<Place> places;
  auto add = [&](std::string_view key, std::string_view icon, const std::string& path) {
    std::error_code error;
    // With the error code, a folder that can't be examined is left out like a missing one instead
    // of throwing.
    if (path.empty() || !fs::is_directory(path, error)) return;
    // /home/a/ and /home/a have to compare as equal below. A lone / is kept, since it would become
    // empty.
    std::string plain = path.size() > 1 && path.ends_with('/') ? path.substr(0, path.size() - 1) : path;
    // Several kinds may point to one folder. If the desktop is set to $HOME/, it is listed first
    // and the later entry for the home folder is dropped, so the order of the calls below decides
    // which name stays.
    for (const Place& known : places) {
      if (Text::EqualIgnoringCase(known.path, plain)) return;
    }
    places.push_back({QueltLoc::Get(key), std::string(icon), plain});
  };
  add("picker.desktop", "desktop_windows", UserFolder("DESKTOP", "Desktop"));
  add("picker.documents", "description", Documents());
  add("picker.downloads", "download", UserFolder("DOWNLOAD", "Downloads"));
  add("picker.pictures", "image", UserFolder("PICTURES", "Pictures"));
  add("picker.videos", "movie", UserFolder("VIDEOS", "Videos"));
  add("picker.music", "music_note", UserFolder("MUSIC", "Music"));
  add("picker.home", "home", Home());
  add("picker.appFiles", "folder", Files::Data());
  return places;
}

QueltFilePicker::Place QueltFilePicker::SamplePictures() {
  return {QueltLoc::Get("picker.samples"), "imagesmode", Assets::Path("pictures")};
}

void QueltFilePicker::ChooseFile(Action<const Paths&> chosen, Action<> dropped, std::string folder,
                                 Extensions extensions) {
  Open(false, std::move(folder), std::move(extensions), std::move(chosen), std::move(dropped));
}

void QueltFilePicker::ChooseFiles(Action<const Paths&> chosen, Action<> dropped, std::string folder,
                                  Extensions extensions) {
  Open(true, std::move(folder), std::move(extensions), std::move(chosen), std::move(dropped));
}

void QueltFilePicker::PickFiles(bool multiple, Extensions extensions, Action<const std::vector<PickedFile>&> picked) {
  // Holds its own copy of `picked`, since the dialog may answer after PickFiles has returned.
  auto read = [picked](const Paths& paths) {
    std::vector<PickedFile> files;
    for (const std::string& path : paths) {
      std::string name = fs::path(path).filename().string();
      // A failure does not end the loop: if the second of three files can't be read, `picked` gets
      // two and the user sees one toast.
      if (auto content = Files::Read(path)) {
        files.push_back({name, {content->begin(), content->end()}});
        continue;
      }
      Log::Warning("[QueltFilePicker] Could not read " + path + ": missing, locked or too large");
      QueltToasts::Error(QueltLoc::Get("assets.failedOne", {name}));
    }
    if (!files.empty()) picked(files);
  };
  Open(multiple, "", std::move(extensions), read, {});
}

void QueltFilePicker::SaveBytes(std::string fileName, std::string bytes, std::string_view,
                                Action<const std::string&> done) {
  // The bytes live in the callback until a path is chosen. `done` is copied, because the cancel
  // below needs it too. The dialog has to pass at least one path, for front() is read unchecked.
  auto save = [bytes = std::move(bytes), done](const Paths& paths) {
    const bool saved = Files::Write(paths.front(), bytes);
    if (!saved) {
      Log::Warning("[Files] could not save " + paths.front() + ": " + Files::WhyNot());
      QueltToasts::Error(QueltLoc::Get("picker.saveFailed", {fs::path(paths.front()).filename().string()}));
    }
    done(saved ? paths.front() : "");
  };
  // Serves a refusal by Allowed as well as a cancel in the dialog, so that both end in `done` with
  // an empty path.
  Action<> dropped = [done] { done(""); };
  if (!Allowed(dropped)) return;
  FileDialog::Open({.titleKey = "picker.save.title",
                    .buttonKey = "picker.save",
                    .folder = Documents(),
                    .save = true,
                    .fileName = std::move(fileName),
                    .chosen = save,
                    .dropped = dropped});
}

void QueltFilePicker::SaveText(std::string fileName, std::string_view text, std::string_view type,
                               Action<const std::string&> done) {
  // The byte order mark in front lets other programs recognise the text as Unicode. Empty text
  // still gives a file with the mark in it.
  SaveBytes(std::move(fileName), "\uFEFF" + std::string(text), type, std::move(done));
}

}  // namespace Quelt::UI
