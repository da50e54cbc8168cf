#pragma once
#include "app/making/documents/OrganizerData.h"
#include "base/Event.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// How the signed-in person orders their documents, for each kind: folders, favourites, what was opened last, and what
// belongs to which scene. It is the same on all of their devices; what two of them do at once is merged.
class QueltOrganizer {
 public:
  static constexpr std::string_view PrefKey = "QUELT.Organizer.", SyncedKey = "QUELT.Organizer.Synced.";  // and who
  static constexpr std::string_view ServerFolder = "quelt/organizer", FileName = "organizer.json";
  static constexpr float SaveAfter = 2;  // seconds without a further change
  static inline PerRun<Event<>> Changed;

  // ---- folders. Their names are single words or sentences, not paths.
  static const std::vector<std::string>& Folders(const std::string& kind);
  static std::string FolderOf(const std::string& kind, const std::string& id);  // empty: none
  static int CountIn(const std::string& kind, std::string_view folder);
  static bool AddFolder(const std::string& kind, std::string_view name);
  static bool RenameFolder(const std::string& kind, std::string from, std::string_view to);
  static void DeleteFolder(const std::string& kind, std::string name);  // what was in it stays
  // Made where it is missing; a blank one takes the document out.
  static void Move(const std::string& kind, const std::string& id, std::string_view folder);

  // ---- documents
  static bool IsFavourite(const std::string& kind, const std::string& id);
  static void SetFavourite(const std::string& kind, const std::string& id, bool on);
  static int64_t LastUsed(const std::string& kind, const std::string& id);  // 0: never
  static void MarkOpened(const std::string& kind, const std::string& id);
  static void Made(const std::string& kind, const std::string& id);  // just now
  static void UsedHere(const std::string& kind, const std::string& id);
  static bool BelongsHere(const std::string& kind, const std::string& id);  // to the open scene
  static bool WasSeenHere(const std::string& kind, const std::string& id);  // in any scene
  static void Forget(const std::string& kind, const std::string& id);

  static int SceneId();            // 0: none
  static std::string SceneName();  // or that of its space; empty without a scene

  static void Refresh();  // brings what other devices have done
};

}  // namespace Quelt::Creator
