#pragma once
#include "app/making/library/AssetPlace.h"

namespace Quelt::UI {

// One file on its way into somebody's library.
class AssetUpload final : public Object {
 public:
  Library::FileToSend file;
  std::string name;  // without its ending
  QueltObjectKinds::Kind kind = QueltObjectKinds::Kind::Other;
  std::string folder;
  float progress = 0;
  enum { Waiting, Running, Finished, Failed } state = Waiting;
  CancelSource stop;
};

// Sends files one after another while people go on with something else. The queue belongs to who is signed in: what
// they leave in it is there again when they come back, also after the program was closed.
class AssetUploads {
 public:
  static const std::vector<Own<AssetUpload>>& All();
  static void Add(const std::vector<std::string>& paths, const std::string& folder);
  static void Retry(AssetUpload& upload);
  static void Dismiss(AssetUpload& upload);  // also while it is sent
  static void DismissAll();                  // but those that failed
  // Their folder is somewhere else now; without a place it is gone, and so are they out of every folder.
  static void Follow(const std::string& from, const std::string& to);
  static bool Sending();
  static inline PerRun<Event<>> Changed;

 private:
  struct Queue;
  static Queue& Mine();
  static Own<AssetUpload> Of(const std::string& path, const std::string& folder);
  static void Restore(Queue& queue);
  static void Keep();  // what is left, on this device
  static Task<> GoOn();
  static void Start();
  static Task<> Send();
};

}  // namespace Quelt::UI
