/*
 * Writes the things that stand in a training scene to a file on the device, one record to a line,
 * for TrainingModeLoading to read back. OnClickSaveBtn checks that one is training, gathers the
 * things that count and has each described as a TranningObject. The whole text is put together
 * before the file is written.
 */
#include "app/older/training/TrainningModeSaver.h"

#include "app/backend/session/SceneData.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/older/training/DeviceFile.h"
#include "app/older/training/TranningObject.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/scene/SavedElements.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "engine/physics/Body.h"

using Quelt::UI::QueltToasts, Quelt::UI::ToastKind;

bool TrainningModeSaver::IsTraining() {
  const SceneData* scene = SceneData::instance.Get();
  // Any mode name with "train" in it counts, in capitals or not. Without a scene the answer is no.
  return scene && Text::ContainsIgnoringCase(scene->modeName, "train");  // it is spelled in two ways
}

std::vector<RuntimeMadeObject*> TrainningModeSaver::getListOfObjects() {
  std::vector<RuntimeMadeObject*> list;
  const SceneMaker* maker = SceneMaker::Instance.Get();
  if (!maker) return list;
  // The parents are given as pointers to members, so one loop serves them all and can still tell
  // the words' parent from the others. A parent that isn't set is skipped.
  for (const auto parent :
       {&SceneMaker::documentParent, &SceneMaker::lightParent, &SceneMaker::cameraParent, &SceneMaker::textParent,
        &SceneMaker::charachterParent, &SceneMaker::environementParent, &SceneMaker::contentParent}) {
    if (!(maker->*parent)) continue;
    for (Node* child : (maker->*parent)->children()) {
      auto* element = child->Get<RuntimeMadeObject>();
      const bool counts = parent == &SceneMaker::textParent || child->active();  // hidden words are kept too
      // The building is there anyway, with another number on each visit.
      if (element && counts && !element->beingDeleted && !element->isSceneEnvironment) list.push_back(element);
    }
  }
  return list;
}

TranningObject TrainningModeSaver::Describe(const RuntimeMadeObject& element) {
  const Node& node = element.node();
  const Vector3 place = node.position(), turn = node.rotation().ToEuler(), size = node.localScale();
  const Body* body = node.Get<Body>();
  // Where no record can be captured, additionalData becomes "null", and
  // TrainingModeLoading::RecordOf builds a new one from the other fields. That is why name, link
  // and physics are written beside it. A thing without a body is written with gravity on.
  const std::shared_ptr<IQueltRecord> record = QueltObjectRecord::Capture(element);
  return {.name = element.myName,
          .x = place.x,
          .y = place.y,
          .z = place.z,
          .rx = turn.x,
          .ry = turn.y,
          .rz = turn.z,
          .sx = size.x,
          .sy = size.y,
          .sz = size.z,
          .gravity = !body || body->gravity(),
          .isEnv = element.env,
          .isBoxCollider = element.isBoxCollider,
          .isTrigger = element.isTrigger,
          .link = element.spawnedLink,
          .isLocalObject = element.spawnedLink.empty(),
          .myType = element.mytype,
          .additionalData = record ? SavedElement::Write(*record) : "null"};
}

void TrainningModeSaver::OnClickSaveBtn() {
  const std::string path = DeviceFile::Path(Folder);
  if (path.empty() || !IsTraining()) return;
  std::string content;
  for (const RuntimeMadeObject* element : getListOfObjects()) content += Record::Write(Describe(*element)) + "\n";
  // This returns before the write, so an empty scene leaves a file kept earlier as it was.
  if (content.empty()) return QueltToasts::ShowKey("training.save.empty", ToastKind::Warning);
  if (Files::Write(path, content))
    QueltToasts::ShowKey("training.save.done", ToastKind::Success);
  else
    QueltToasts::ShowKey("training.save.failed", ToastKind::Error);
}
