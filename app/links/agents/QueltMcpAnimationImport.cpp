/*
 * Downloads an animation file, reads it with MotionUpload and stores each motion found in it.
 * Answer unpacks the question for Run, which checks the name, fetches the bytes and writes them to
 * a temporary folder; Import then reads that file, and names and stores its drafts one by one.
 * What goes wrong along the way comes back as an "error" in the answer, in words for the agent.
 */
#include "app/links/agents/QueltMcpAnimationImport.h"

#include <cmath>

#include "app/activity/motions/files/MotionUpload.h"
#include "app/backend/client/Online.h"
#include "base/Random.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "rooms/web/PublicFile.h"

using namespace Quelt::Creator;

namespace Quelt::Mcp {

namespace {

Json Error(const std::string& words) { return {{"error", words}}; }

// The last part of a path or an address, without what could lead elsewhere.
std::string NameOf(std::string_view path) {
  // The query has to go before the last slash is looked for, as it may hold slashes itself:
  // "clips/walk.fbx?from=a/b" gives "walk.fbx". Without a slash the search gives npos, and npos +
  // 1 is 0, so the whole text stays.
  path = path.substr(0, path.find_first_of("?#"));
  std::string name(path.substr(path.find_last_of("/\\") + 1));
  // The cast matters where char is signed: the bytes of letters beyond ASCII would be negative
  // there, and be erased as control characters.
  std::erase_if(name, [](char letter) { return static_cast<unsigned char>(letter) < ' '; });
  return name;
}

// A given title wins, then the file's name for a single motion, then the take's own name. With the
// title "Dance", three drafts become "Dance 1", "Dance 2" and "Dance 3". The number starts at 0
// and also picks the take, so drafts and takes must be in the same order.
std::string NameFor(const MotionUpload& upload, size_t number, const std::string& title, const std::string& base) {
  const bool single = upload.drafts().size() == 1;
  const std::string count = " " + std::to_string(number + 1);
  if (!title.empty()) return single ? title : title + count;
  if (single) return base;
  const std::string& take = upload.result().takes[number].name;
  return take.empty() ? base + count : take;
}

Json Made(const MotionUpload::Draft& draft, const std::string& id) {
  const MotionDef& motion = draft.motion;
  // The length is rounded to hundredths, 2.346 seconds to 2.35, and a motion without a thumb
  // answers null rather than an empty text.
  return {{"id", id},
          {"name", motion.name.Get()},
          {"seconds", std::nearbyint(static_cast<double>(draft.data->Length()) * 100) / 100},
          {"loops", motion.settings.loop.value_or(false)},
          {"category", motion.category},
          {"thumb", motion.thumb.empty() ? Json() : Json(motion.thumb)}};
}

}  // namespace

Task<Json> QueltMcpAnimationImport::Answer(Json question) {
  return Run(TextOf(question, "url"), TextOf(question, "file"), TextOf(question, "title"),
             TextOf(question, "category"));
}

Task<Json> QueltMcpAnimationImport::Run(std::string url, std::string fileName, std::string title,
                                        std::string category) {
  if (url.empty()) co_return Error("No file link.");
  const std::string name = NameOf(fileName.empty() ? url : fileName);
  const size_t dot = name.rfind('.');
  // The extension keeps its dot and is made lower case to match the known ones: "Walk.FBX" gives
  // ".fbx". It is checked before the download, so a file of another kind costs no traffic.
  const std::string extension = dot == name.npos ? "" : Text::Lower(name.substr(dot));
  const std::vector<std::string>& known = QueltMotionImport::Extensions;
  if (std::ranges::find(known, extension) == known.end())
    co_return Error("This app reads " + Text::Join(known, ", ") + " animations, not \"" + extension + "\".");

  Reading<std::string> file = co_await PublicFile::Get(
      Online::Way(), {.url = url, .own = Online::Backend().address, .most = QueltMotionImport::MaxBytes});
  if (!file && file.why == PublicFile::TooLarge) co_return Error("The file is over 30 MB.");
  if (!file) co_return Error("The file could not be downloaded: " + file.why);
  if (file->empty()) co_return Error("The file is empty.");

  // The reader takes files, and the library their names.
  const std::string folder = Files::Temporary() + "/import-" + Secure::HexId(), path = folder + "/" + name;
  // The worker's function shares the bytes through the pointer, so a file of many megabytes isn't
  // copied along with it.
  const auto bytes = std::make_shared<const std::string>(std::move(*file));
  const bool written = co_await Workers::Run([path, bytes] { return Files::Write(path, *bytes); });
  Json answer = Error("The file could not be kept on this device.");
  if (written) answer = co_await Import(path, std::move(title), std::move(category));
  // The folder has to stay until Import is done, since the reader opens the file by its path. Its
  // random name keeps imports that run at the same time apart.
  Files::Remove(folder);
  co_return answer;
}

Task<Json> QueltMcpAnimationImport::Import(std::string path, std::string title, std::string category) {
  const auto upload = Make<MotionUpload>();
  co_await upload->Read(path);
  const ImportResult& result = upload->result();
  if (!result.Ok()) {
    constexpr const char* Steps[] = {"Converted", "Skeleton", "Motion", "Loop"};
    Json passed = Json::array();
    // The steps come as numbers and are the index into Steps, so the agent reads how far the file
    // got.
    for (const int step : upload->passed()) passed.push_back(Steps[step]);
    const std::string why = result.failKey.empty() ? "no animation in it" : result.failKey;
    co_return Json{{"error", "The file could not be used: " + why}, {"failKey", result.failKey}, {"passed", passed}};
  }
  const std::string file = NameOf(path), base = file.substr(0, file.rfind('.'));
  Json made = Json::array();
  std::string problem;
  const std::vector<Own<MotionUpload::Draft>> drafts = upload->drafts();
  // The first problem ends the loop, but what was stored before it stays in the library.
  for (size_t i = 0; i < drafts.size() && problem.empty(); ++i) {
    drafts[i]->motion.name.Set(NameFor(*upload, i, title, base));
    if (!category.empty()) drafts[i]->motion.category = category;
    problem = co_await upload->Store(drafts[i]);
    // Store answers with an empty text when it worked, and the id of what it stored is then the
    // last one in made().
    if (problem.empty()) made.push_back(Made(*drafts[i], upload->made().back()));
  }
  // Only when nothing was stored is the answer a bare error. If the second of three drafts fails,
  // it holds one animation, the number of takes and the problem, so the agent knows what is
  // already there.
  if (!problem.empty() && made.empty()) co_return Error("The animation could not be kept: " + problem);
  co_return Json{{"animations", std::move(made)},
                 {"format", result.format},
                 {"skeleton", result.skeleton},
                 {"takes", result.takes.size()},
                 {"error", problem.empty() ? Json() : Json(problem)}};
}

}  // namespace Quelt::Mcp
