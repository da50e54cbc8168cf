/*
 * Translates between the ways of naming files and folders: the backend's type words, the program's
 * kinds, file endings with their MIME types, and folder paths in one written form. Comparisons of
 * paths rest on Normalize and ignore case, while the spelling itself is kept. Nothing here keeps
 * state, and the path methods normalize what they are given, so callers needn't do it first.
 */
#include "app/making/library/LibraryNames.h"

#include <algorithm>

#include "app/files/downloads/Link.h"
#include "app/making/library/LibraryItem.h"
#include "base/Text.h"
#include "base/data/Files.h"

namespace Quelt::Library {

namespace {

using Kind = LibraryNames::Kind;

struct Ending {
  std::string_view ending, mime;
  Kind kind;
};
constexpr Ending Endings[]{{".glb", "model/gltf-binary", Kind::Model}, {".png", "image/png", Kind::Image},
                           {".jpg", "image/jpeg", Kind::Image},        {".jpeg", "image/jpeg", Kind::Image},
                           {".webp", "image/webp", Kind::Image},       {".mp4", "video/mp4", Kind::Video},
                           {".webm", "video/webm", Kind::Video},       {".mov", "video/quicktime", Kind::Video},
                           {".mp3", "audio/mpeg", Kind::Audio},        {".wav", "audio/wav", Kind::Audio},
                           {".ogg", "audio/ogg", Kind::Audio},         {".pdf", "application/pdf", Kind::Document}};

// With its dot and in small letters, as Endings has them: "Tower.old.GLB" gives ".glb". Without a
// dot it is empty, which matches no entry.
std::string EndingOf(std::string_view fileName) {
  size_t dot = fileName.rfind('.');
  return dot == std::string_view::npos ? "" : Text::Lower(fileName.substr(dot));
}

}  // namespace

// Case and outer blanks don't matter. Unknown words, "DATA" among them, come out as Kind::Other.
Kind LibraryNames::KindOf(std::string_view type) {
  const std::string known = Text::Upper(Text::Trim(type));
  return known == "3D"                        ? Kind::Model
         : known == "IMG"                     ? Kind::Image
         : known == "VID"                     ? Kind::Video
         : known == "AUDIO" || known == "SON" ? Kind::Audio
         : known == "PDF"                     ? Kind::Document
                                              : Kind::Other;
}

// Not the reverse of KindOf for Kind::Other, which gets "3D" like a model.
std::string_view LibraryNames::TypeFor(Kind kind) {
  switch (kind) {
    case Kind::Image: return "IMG";
    case Kind::Video: return "VID";
    case Kind::Audio: return "AUDIO";
    case Kind::Document: return "PDF";
    default: return "3D";
  }
}

std::vector<std::string> LibraryNames::TypesFor(Kind kind) {
  if (kind == Kind::Audio) return {"AUDIO", "SON"};
  return {std::string(TypeFor(kind))};
}

Kind LibraryNames::Guess(std::string_view fileName) {
  auto found = std::ranges::find(Endings, EndingOf(fileName), &Ending::ending);
  return found == std::end(Endings) ? Kind::Other : found->kind;
}

std::string LibraryNames::Mime(Kind kind, std::string_view fileName) {
  const std::string ending = EndingOf(fileName);
  auto found = std::ranges::find(Endings, ending, &Ending::ending);
  // The table counts only where it agrees with the kind: "talk.webm" as Audio isn't "video/webm"
  // but goes on to "audio/webm".
  if (found != std::end(Endings) && found->kind == kind) return std::string(found->mime);
  const std::string word = ending.empty() ? "" : ending.substr(1);
  switch (kind) {
    case Kind::Model: return "model/gltf-binary";
    case Kind::Image: return "image/" + word;
    case Kind::Video: return "video/" + word;
    case Kind::Audio: return "audio/" + word;
    default: return "application/pdf";
  }
}

std::vector<std::string> LibraryNames::Extensions(Kind kind) {
  const bool all = std::ranges::find(Kinds, kind) == Kinds.end();
  std::vector<std::string> endings;
  for (const Ending& known : Endings) {
    if (all || known.kind == kind) endings.emplace_back(known.ending);
  }
  return endings;
}

std::string LibraryNames::Normalize(std::string_view path) {
  std::vector<std::string> parts;
  for (const std::string& part : Text::Split(Text::Replace(path, "\\", "/"), "/")) {
    if (!Text::IsBlank(part)) parts.push_back(Text::Trim(part));
  }
  return Text::Join(parts, "/");
}

std::string LibraryNames::Leaf(std::string_view path) {
  const std::string whole = Normalize(path);
  // Without a slash rfind gives npos, and npos + 1 wraps to 0: the whole path is the leaf.
  return whole.substr(whole.rfind('/') + 1);
}

std::string LibraryNames::Parent(std::string_view path) {
  const std::string whole = Normalize(path);
  const size_t slash = whole.rfind('/');
  return slash == std::string::npos ? "" : whole.substr(0, slash);
}

std::string LibraryNames::Join(std::string_view parent, std::string_view name) {
  return Normalize(std::string(parent) + "/" + std::string(name));
}

bool LibraryNames::Same(std::string_view a, std::string_view b) {
  return Text::EqualIgnoringCase(Normalize(a), Normalize(b));
}

bool LibraryNames::Within(std::string_view path, std::string_view folder) {
  // The closing slashes keep "Trips2" out of "Trips" and let a folder be within itself. An empty
  // folder becomes "/" and holds everything.
  const std::string inside = Text::Upper(Normalize(path)) + "/", around = Text::Upper(Normalize(folder)) + "/";
  return around == "/" || inside.starts_with(around);
}

// Drops as many leading parts as from has, without comparing them, so callers check Within first.
// "trips/2024/May" from "Trips" to "Archive/Old" becomes "Archive/Old/2024/May", and from itself
// becomes to.
std::string LibraryNames::Moved(std::string_view path, std::string_view from, std::string_view to) {
  auto depth = [](const std::string& folder) { return folder.empty() ? 0 : std::ranges::count(folder, '/') + 1; };
  std::vector<std::string> parts = Text::Split(Normalize(path), "/");
  parts.erase(parts.begin(), parts.begin() + std::min<ptrdiff_t>(depth(Normalize(from)), std::ssize(parts)));
  return Join(to, Text::Join(parts, "/"));
}

// The slash leaves a folder named just "quelt" out, while "Quelt/Cache" is in.
bool LibraryNames::Internal(std::string_view folder) { return Text::Lower(Normalize(folder)).starts_with("quelt/"); }

// ---- of one file

Kind LibraryItem::Kind() const { return LibraryNames::KindOf(type); }

std::string LibraryItem::Folder() const { return LibraryNames::Normalize(folder); }

std::string LibraryItem::Name() const {
  if (!Text::IsBlank(titre)) return Text::Trim(titre);
  return fichier.substr(fichier.rfind('/') + 1);
}

bool LibraryItem::Internal() const {
  return Text::EqualIgnoringCase(Text::Trim(type), "DATA") || LibraryNames::Internal(folder);
}

uint64_t FileToSend::Size() const { return Files::Size(path); }

}  // namespace Quelt::Library
