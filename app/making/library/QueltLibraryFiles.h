#pragma once
#include "base/Task.h"
#include "base/data/Json.h"

namespace Quelt::Creator {

// Files that the creator's features keep in the library of whoever is signed in: a recorded voice, the picture of an
// item, what several devices share.
class QueltLibraryFiles {
 public:
  struct File {
    std::string name, bytes;
    std::string type, mime;          // "AUDIO", "audio/wav"
    std::string folder;              // "quelt/voices" is hidden from people; without one it is among their own files
    std::string meta;                // JSON that stays with it
    std::string title, description;  // without a title it is called as the file
  };
  using Stored = Reading<Json>;  // with its "id", and its link as "fichier"
  static Task<Stored> Store(File file, Action<float> progress = {});
  // A PNG that belongs to a document, such as the picture on its card.
  static Task<Stored> StorePicture(std::string name, std::string png, std::string folder);
  // In place of an earlier one, unless somebody has replaced that since its link was read. `Refused` then.
  static Task<Stored> Replace(int64_t id, std::string readLink, File file);
  static constexpr std::string_view Refused = "stale_version";
  static Task<Stored> Describe(int64_t id, std::string title, std::string description);  // one that is there
  static Task<> Delete(int64_t id);  // then lists don't have it any more
  static void Forget(int64_t id);    // soon; nobody hears what came of it
};

}  // namespace Quelt::Creator
