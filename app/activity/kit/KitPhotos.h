#pragma once
#include "base/Task.h"
#include "rooms/notebooks/Notebook.h"

namespace Quelt::Creator {

// The pictures of photos in notebooks, as JPEG files: of those taken here from this device's memory, else from the
// backend. They show like all pictures: `CreatorPicture::Show(frame, KitPhotos::Link(photo), {.longest = 190})`.
class KitPhotos {
 public:
  static void Keep(const std::string& photo, std::string jpeg);  // just taken here
  static bool WasTakenHere(const NotePhoto& photo);              // in this run of the program
  static bool Has(const NotePhoto& photo);                       // here, or it has arrived at the backend
  static std::string Link(const NotePhoto& photo);
  static Task<std::string> Jpeg(NotePhoto photo);                 // empty if it can't be had
  static std::vector<std::string> Names(const NotePhoto& photo);  // of what it shows, in the language of this device
  static void Boot();
};

}  // namespace Quelt::Creator
