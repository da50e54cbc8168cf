/*
 * Keeps the latest photos in memory for each person and finds the JPEG behind a photo's link. Link
 * packs the photo's id and file name into one address, and Bring takes it apart again, looking in
 * memory first and then asking the backend. Davinci reaches Bring through the beginning registered
 * in Boot, which has to run before such links can show; Jpeg calls it directly.
 */
#include "app/activity/kit/KitPhotos.h"

#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/PersonMemory.h"
#include "app/files/pictures/Davinci.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Log.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

constexpr const char* Beginning = "https://photo.invalid/";  // then the photo's id and the backend's name for its file
constexpr size_t MostHere = 60;

struct Taken {
  std::string photo, jpeg;
};
PerPerson<std::deque<Taken>> taken;

// The pointer leads into the deque and holds only until that entry is dropped, so Bring copies the
// JPEG before it waits for anything.
const Taken* Find(std::string_view photo) {
  const auto found = std::ranges::find(*taken, photo, &Taken::photo);
  return found == taken->end() ? nullptr : &*found;
}

Task<std::string> Bring(std::string link) {
  const std::vector<std::string> parts = Text::Split(link.substr(std::strlen(Beginning)), "/");
  if (const Taken* here = Find(parts[0])) co_return here->jpeg;
  // A photo without a file name can come from memory alone; there is nothing to ask the backend
  // for.
  if (parts.size() < 2 || parts[1].empty()) co_return "";
  const QueltCreatorApi::Answer answer = co_await QueltCreatorApi::Ask("Sessions/file/" + parts[1]);
  if (answer->succeeded) co_return answer->body;
  Log::Warning("[Kit] photo " + parts[1] + " not read: " + std::to_string(answer->status));
  co_return "";
}

}  // namespace

void KitPhotos::Keep(const std::string& photo, std::string jpeg) {
  if (photo.empty() || jpeg.empty()) return;
  taken->push_back({photo, std::move(jpeg)});
  // The 61st photo pushes out the oldest, which from then on counts as not taken here and needs
  // its file at the backend.
  if (taken->size() > MostHere) taken->pop_front();
}

bool KitPhotos::WasTakenHere(const NotePhoto& photo) { return Find(photo.id); }
bool KitPhotos::Has(const NotePhoto& photo) { return !photo.file.empty() || WasTakenHere(photo); }

std::string KitPhotos::Link(const NotePhoto& photo) { return Beginning + photo.id + "/" + photo.file; }

Task<std::string> KitPhotos::Jpeg(NotePhoto photo) { return Bring(Link(photo)); }

std::vector<std::string> KitPhotos::Names(const NotePhoto& photo) {
  std::vector<std::string> names;
  for (const std::string& name : photo.names) names.push_back(UI::QueltDefaultNames::Show(name));
  return names;
}

void KitPhotos::Boot() { Davinci::Serve(Beginning, &Bring); }

}  // namespace Quelt::Creator
