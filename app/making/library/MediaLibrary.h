#pragma once
#include "app/making/library/LibraryItem.h"
#include "app/making/library/LibraryNames.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "rooms/web/WebRequest.h"

namespace Quelt::Library {

// The files that the signed-in person keeps on the backend: pictures, films, sounds, documents and models, in folders.
//
//   Reading<LibraryItem> made = co_await MediaLibrary::Add({.name = "chair.glb", .path = path}, "Chair", "Furniture");
//   if (!made) Say(made.why);
//
// Whatever is still under way when they sign out ends without a trace in the library of the next one.
class MediaLibrary final : public LibraryNames {
 public:
  static constexpr int PageSize = 24, IndexPageSize = 500;
  static constexpr double PictureSeconds = 30;
  static constexpr uint64_t MostBytes = 500 << 20;  // of a file
  static constexpr const char* Path = "/libraries";

  static Task<Reading<LibraryPage>> List(LibraryQuery query);

  // ---- all files, read once and kept in step with what is changed here
  static void Refresh(bool force = false);
  static const std::vector<LibraryItem>& Index();
  static bool IndexReady();
  static bool IndexFailed();                                         // the last time; what was known before stays
  static inline PerRun<Event<>> Changed;                             // files or folders
  static inline PerRun<Event<int, const LibraryItem*>> FileChanged;  // by its id; none: it is gone

  // ---- one file
  // Sent again after its answer was lost, it is not stored twice. A picture is a PNG; models get one by themselves.
  static Task<Reading<LibraryItem>> Add(FileToSend file, std::string title, std::string folder, Sending sending = {},
                                        std::string picture = {});
  struct Change {
    std::optional<std::string> title, description, folder;
    std::optional<FileToSend> file;
  };
  static Task<Reading<LibraryItem>> Update(LibraryItem item, Change change, Sending sending = {});
  static Task<Reading<bool>> Delete(LibraryItem item);

  // ---- folders
  static std::vector<std::string> Folders();
  static std::vector<std::string> Children(std::string_view parent);
  static bool Exists(std::string_view path);
  static int CountIn(std::string_view path);
  static int CountWithin(std::string_view path);
  static int CountLoose(Kind kind);  // files of a kind that are in no folder
  static std::string MakeFolder(std::string_view parent, std::string_view name);  // its path; empty for a wrong name
  static void ForgetFolder(std::string_view path);
  // With all files in it, one after another; without a place to go they leave every folder. Answers how many stayed, -1
  // when whose they are has signed out meanwhile, or that nothing was moved since the files couldn't be read.
  static constexpr int NotRead = -2;
  static Task<int> MoveFolder(std::string from, std::optional<std::string> to, Action<int, int> progress = {});

  static void Forget();  // everything of who signs out
  static std::string Absolute(std::string_view address);
  static void PictureMade(const std::string& link, const std::string& path);  // of a model: the backend may lack it

 private:
  struct State;
  struct Person;
  using Parts = std::vector<WebRequest::Part>;
  static State& Mine();
  static Task<Reading<std::string>> Send(std::string method, std::string path, Parts parts = {}, Sending sending = {});
  static Task<> ReadIndex();
  static Task<> SendPicture(LibraryItem item, std::string path);
  static void Learn(const LibraryItem& item);
  static void Indexed(const LibraryItem& item);
  static void Unindexed(int id);
  static void Put(int id, std::optional<LibraryItem> item);
  static void Keep(const std::string& folder);
};

}  // namespace Quelt::Library
