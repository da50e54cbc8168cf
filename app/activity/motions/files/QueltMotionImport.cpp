/*
 * Turns an FBX or GLB file into motions baked from a humanoid body. Size and ending are checked
 * first, then a worker parses the file, its skeleton is recognised and stood up, and the takes are
 * baked on workers one after another. A check that fails ends the run with a text key in failKey,
 * so a caller has to ask Ok() before it uses the takes. Progress goes out through `passed` in the
 * order of the Step enum.
 */
#include "app/activity/motions/files/QueltMotionImport.h"

#include "app/activity/motions/files/MotionFile.h"
#include "app/people/avatars/QueltHumanoid.h"
#include "app/people/avatars/QueltSkeletons.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "base/data/Files.h"

namespace Quelt::Creator {

const std::vector<std::string> QueltMotionImport::Extensions{".fbx", ".glb"};

namespace {

ImportResult& Fail(ImportResult& result, const char* what) {
  result.failKey = std::string("anim.upload.fail.") + what;
  return result;
}

// Some programs and services call every take the same.
std::string NameOf(const std::string& name) {
  std::string plain = Text::Trim(name);
  const std::string small = Text::Lower(plain);
  // " Take 001 " comes out empty, like a name that ends in ".com"; other names keep their
  // capitals.
  return small == "take 001" || small.ends_with(".com") ? "" : plain;
}

std::optional<MotionFile> ReadFile(const std::string& path, bool fbx) {
  return fbx ? MotionFile::FromFbx(path)
             : MotionFile::FromGlb(Files::Read(path, QueltMotionImport::MaxBytes).value_or(""));
}

}  // namespace

Task<ImportResult> QueltMotionImport::Read(std::string path, Action<Step> passed) {
  ImportResult result;
  const std::string name = Text::Lower(path);
  const uint64_t size = Files::Size(path);
  if (size == 0 || size > MaxBytes) co_return Fail(result, "size");
  if (!name.ends_with(".fbx") && !name.ends_with(".glb")) co_return Fail(result, "format");
  result.format = name.substr(name.size() - 3);
  std::optional<MotionFile> read =
      co_await Workers::Run([path, fbx = result.format == "fbx"] { return ReadFile(path, fbx); });
  if (!read) co_return Fail(result, "read");
  passed(Converted);
  // A take that is too long passes here even without frames, so a file of nothing else ends with
  // "tooLong" instead of "noAnimation".
  const auto moves = [](const MotionFile::Take& take) { return take.frames > 0 || take.length > MotionFile::Longest; };
  if (std::ranges::none_of(read->takes, moves)) co_return Fail(result, "noAnimation");

  const std::vector<std::string> joints = read->Names();
  const QueltSkeletons::Found found = QueltSkeletons::Recognise(joints);
  result.skeleton = found.family;
  if (!found.human) co_return Fail(result, "skeleton");
  read->StandUp(found.joints);
  const Own<Humanoid> body = Humanoid::Build(read->joints, QueltHumanoid::Bones(joints), "The file");
  if (!body) co_return Fail(result, "skeleton");
  passed(Skeleton);

  // The worker holds `take` by reference into this file, so the shared pointer it captures keeps
  // both alive.
  const auto file = std::make_shared<const MotionFile>(*std::move(read));
  for (const MotionFile::Take& take : file->takes) {
    result.leftOut = result.leftOut || take.length > MotionFile::Longest;
    // Skips instead of stopping at the limit: later takes can still set leftOut.
    if (take.frames == 0 || result.takes.size() == MaxTakes) continue;
    const auto motion = co_await Workers::Run([file, &take, body = body.Get(), bones = found.joints] {
      return std::make_shared<const MotionData>(file->Bake(take, *body, bones));
    });
    // One pose with a number that isn't finite drops the whole take.
    const bool sound = std::ranges::all_of(motion->frames, &HumanPose::Finite);
    if (sound) result.takes.push_back({NameOf(take.name), motion, motion->Loops(), motion->Travels()});
  }
  if (result.takes.empty()) co_return Fail(result, result.leftOut ? "tooLong" : "noAnimation");
  passed(Motion);
  passed(Loop);
  co_return result;
}

}  // namespace Quelt::Creator
