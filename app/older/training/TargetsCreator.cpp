/*
 * Keeps the targets of a scene in a file with one JSON record on each line, and passes those lines
 * on to the room. A target holds its steps as JSON strings, so they take a second reading through
 * getStepsFromJson. Nothing is cached: each question reads the file again and so sees what was
 * just saved. SaveTarget doesn't look for duplicates; whoever calls it asks DoesTargetExist first.
 */
#include "app/older/training/TargetsCreator.h"

#include "app/backend/session/SceneData.h"
#include "app/backend/session/UserData.h"
#include "app/network/NetView.h"
#include "app/older/training/DeviceFile.h"
#include "app/older/training/TargetsUIManager.h"
#include "app/older/training/TargetsUiLoader.h"
#include "app/older/training/TrainningModeSaver.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/data/Files.h"

namespace {

bool IsAdmin() { return UserData::Instance && UserData::Instance->isAdmin; }

// What can't be read is logged and left out, so the result may be shorter than the input: with a
// broken second line, the third becomes the second record.
template <class T>
std::vector<T> ReadAll(const std::vector<std::string>& jsons) {
  std::vector<T> records;
  for (const std::string& json : jsons) {
    if (Reading<T> record = Record::Read<T>(json))
      records.push_back(std::move(*record));
    else
      Log::Error("[Targets] A line can't be read: " + record.why);
  }
  return records;
}

}  // namespace

bool TargetsCreator::MayWrite() { return IsAdmin() && TrainningModeSaver::IsTraining(); }

// The file is looked for last, once the cheaper conditions hold.
bool TargetsCreator::MayShow() {
  const SceneData* scene = SceneData::instance.Get();
  return IsAdmin() && scene && Text::ContainsIgnoringCase(scene->modeName, "learn") &&
         Files::Exists(DeviceFile::Path(Folder));
}

// ---- the file

std::optional<std::vector<std::string>> TargetsCreator::getListOfJson() const {
  const std::string path = DeviceFile::Path(Folder);
  // No file gives none, while an empty file gives an empty list. onClickLoadObjects stops at the
  // first but sends the second.
  if (path.empty() || !Files::Exists(path)) return {};
  return DeviceFile::Lines(path);
}

std::vector<Target> TargetsCreator::getListOfObjects() const {
  return getListOfTargetsFromJsoNString(getListOfJson().value_or(std::vector<std::string>()));
}

bool TargetsCreator::DoesTargetExist(std::string_view targetName) const {
  // Compares exactly: "Walk" and "walk" are two targets.
  return std::ranges::count(getListOfObjects(), targetName, &Target::title) > 0;
}

std::vector<Target> TargetsCreator::getListOfTargetsFromJsoNString(const std::vector<std::string>& jsons) {
  return ReadAll<Target>(jsons);
}

std::vector<TargetsStep> TargetsCreator::getStepsFromJson(const std::vector<std::string>& jsons) {
  return ReadAll<TargetsStep>(jsons);
}

std::string TargetsCreator::makeStep(std::string title, std::string description, float estimatedTime,
                                     std::string picture) {
  return Record::Write(TargetsStep{std::move(title), std::move(description), std::move(picture), estimatedTime});
}

std::string TargetsCreator::makeTarget(std::string title, float time, std::vector<std::string> steps) {
  return Record::Write(Target{std::move(title), time, std::move(steps)});
}

// The record has to be a single line, because Lines splits the file at line breaks and would take
// a broken one for two records.
bool TargetsCreator::SaveTarget(const std::string& json) const {
  const std::string path = DeviceFile::Path(Folder);
  if (path.empty()) return false;
  // The first one makes the folders too.
  return Files::Exists(path) ? Files::Append(path, json + "\n") : Files::Write(path, json + "\n");
}

// ---- its buttons

void TargetsCreator::onClickCreateTarget() {
  TargetsUIManager& editor = node().Need<TargetsUIManager>();
  // The same button closes the window again. Only opening asks for the right to write.
  if (editor.IsOpen())
    editor.closeMenu();
  else if (MayWrite())
    editor.Open();
}

// The room keeps the latest list for whoever comes later.
void TargetsCreator::onClickLoadObjects() const {
  const std::optional<std::vector<std::string>> lines = getListOfJson();
  TargetsUiLoader* viewer = TargetsUiLoader::Instance.Get();
  if (!lines || !viewer) return;
  // The outer list has one element, the list of lines: three lines still make one value, not
  // three.
  viewer->node().Get<NetView>()->Keep(TargetsUiLoader::Call,
                                      RoomList{RoomValue(RoomList(lines->begin(), lines->end()))});
}
