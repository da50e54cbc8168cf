/*
 * Collects the parts of the screen that the current task is about, for whoever asks through
 * UI::MeantInRoom. Boot hooks TellTask to that question; TellTask finds the list, its task and the
 * camera, then lets AddCharacters and AddTarget append rectangles to the same vector. A target
 * that is a zone goes on to AddSigns, any other is measured by its drawn shape. Nothing is kept
 * between two questions, so the answer follows the view of that moment.
 */
#include "app/activity/objectives/TaskInView.h"

#include <cctype>

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/conditions/TaskConditions.h"
#include "app/activity/guides/GuideTargets.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/zones/QueltZone.h"
#include "app/interface/notices/MeantInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/pointing/HeadsInView.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/Readable.h"
#include "base/Rects.h"

namespace Quelt::Creator {

namespace {

constexpr float Farthest = 15;  // metres: beyond that, one sees little of it anyway

// "Ada" in "On Ada’s desk", but not in "Canada".
bool Names(std::string_view words, const std::string& name) {
  // The cast matters: a byte above 127 could be a negative char, for which isalpha is undefined.
  const auto isLetter = [&](size_t at) { return at < words.size() && std::isalpha(static_cast<uint8_t>(words[at])); };
  // An empty name starts at npos and so is never found. After a hit inside a longer word the
  // search goes on one byte later: in "Adam and Ada" the hit at 0 fails because of the "m", the
  // one at 9 counts.
  for (size_t at = name.empty() ? words.npos : words.find(name); at != words.npos; at = words.find(name, at + 1)) {
    if ((at == 0 || !isLetter(at - 1)) && !isLetter(at + name.size())) return true;
  }
  return false;
}

void AddCharacters(const Camera& eye, const TaskDef& task, std::vector<Rect>& areas) {
  // The space keeps the last word of the title and the first of the detail apart, which Names
  // would otherwise read as one.
  const std::string words = task.Title() + " " + task.detail.Get();
  for (const QueltCharacter* one : QueltCharacter::Present()) {
    if (!one->Shown() || !Names(words, one->Name())) continue;
    const Vector3 head = one->Head().position();
    const std::optional<Rect> share = HeadsInView::AreaOf(head, eye, Farthest);
    if (share && HeadsInView::SeesFace(eye, head)) areas.push_back(FromShare(*share, eye.Area()));
  }
}

// Fields on which one can stand have their words above them.
void AddSigns(const QueltZone& zone, std::vector<Rect>& areas) {
  // The margin goes outwards on each side, the height counts from the floor's lower edge: a zone
  // from x 2 to x 5 takes signs between 0.5 and 6.5.
  constexpr float Beside = 1.5f, Above = 4;  // metres
  const Bounds floor = zone.WorldBounds();
  for (const Readable::Sign& sign : Readable::InSight()) {
    const Vector3 at = sign.words.middle();
    if (at.x > floor.min.x - Beside && at.x < floor.max.x + Beside && at.z > floor.min.z - Beside &&
        at.z < floor.max.z + Beside && at.y > floor.min.y && at.y < floor.min.y + Above)
      areas.push_back(sign.area);
  }
}

void AddTarget(const Camera& eye, const TaskDef& task, std::vector<Rect>& areas) {
  constexpr std::string_view Zone = "zone:";
  const std::string target = task.LeadsTo();
  if (target.starts_with(Zone)) {
    if (const QueltZone* zone = QueltZone::Find(target.substr(Zone.size()))) AddSigns(*zone, areas);
    // Leaves even if there is no such zone, so that its name isn't looked up as another kind of
    // target.
    return;
  }
  const auto place = GuideTargets::Resolve(target);
  if (!place || !place->shape) return;
  // Distance and sight are both measured to the middle of what is drawn. A large thing whose
  // middle is more than 15 metres away is left out, though its near side may be closer.
  const Bounds area = QueltSight::DrawnArea(place->shape);
  const Vector3 from = eye.node().position();
  if (area.Empty() || Distance(from, area.center()) > Farthest || !QueltSight::Line(from, area.center(), place->shape))
    return;
  if (const Rect seen = QueltSight::OnScreen(eye, area); seen.width > 0 && seen.height > 0) areas.push_back(seen);
}

void TellTask(UI::MeantInRoom& meant) {
  // Each null is handed on to the next line, so the one check of the camera also covers the list
  // and the task.
  const QueltObjectives* list = DeviceManager::IsMobile() ? QueltObjectives::Pinned() : nullptr;
  const TaskDef* task = list && list->block().IsOneAtATime() ? list->View().Current() : nullptr;
  const Camera* eye = task ? QueltViewer::Camera() : nullptr;
  if (!eye) return;
  AddCharacters(*eye, *task, meant.task);
  AddTarget(*eye, *task, meant.task);
}

}  // namespace

void TaskInView::Boot() { UI::MeantInRoom::Asked->Listen(Action<UI::MeantInRoom&>(&TellTask)); }

}  // namespace Quelt::Creator
