#pragma once
#include "app/backend/records/SceneDocument.h"
#include "app/network/poses/EditPose.h"

class RuntimeMadeObject;
struct NewMeasure;

// The records of elements as their makers have left them, with all that was changed since they were saved. What play
// does to an element is never in them.
class QueltObjectRecord {
 public:
  using EditPose = Quelt::Editing::EditPose;

  static std::shared_ptr<IQueltRecord> Capture(const RuntimeMadeObject& element);  // none where it has no record
  static void FillLive(const RuntimeMadeObject& element, IQueltRecord& record, const EditPose& pose);
  static std::shared_ptr<IQueltRecord> ForCopy(const RuntimeMadeObject& element, Vector3 place);
  static std::string FreshNumber();  // of nothing that stands here or was taken away
  static EditPose AuthoredPose(const RuntimeMadeObject& element);
  static EditPose PoseOf(const IQueltRecord& record);
  static void SetPose(IQueltRecord& record, const EditPose& pose);
  // The thing is seen where it was, by its new measure: its pose and its settings say so.
  static void Remeasure(IQueltRecord& record, const NewMeasure& measure);
  static std::string Remeasured(const std::string& properties, const NewMeasure& measure);
  static std::string FileOf(const IQueltRecord& record);
  static void SetFile(IQueltRecord& record, const std::string& link);

  // ---- what was changed
  enum Changes : int32_t {
    None = 0,
    Moved = 1,
    Turned = 2,
    Resized = 4,
    PoseOnly = 7,
    Renamed = 8,
    Physics = 16,
    Solid = 32,
    Visible = 64,
    Grab = 128,
    Text = 256,
    Light = 512,
    Settings = 1024,
    File = 2048
  };
  // Names in `groups` which of its settings: "look", "media", "block.zone".
  static int32_t Diff(const IQueltRecord& saved, const IQueltRecord& live, std::vector<std::string>* groups = nullptr);
  static std::string GroupOf(std::string_view property);
  static bool SameProps(const std::string& a, const std::string& b);
  // The properties as a tree, which isn't read anew each time.
  static std::shared_ptr<const Json> Blob(const std::string& properties);

  // Makes the element like that again, for everybody.
  static void Apply(RuntimeMadeObject& element, const IQueltRecord& record, bool withPose);

 private:
  static void ApplyText(RuntimeMadeObject& element, const TPTexte& now, const TPTexte& wanted);
  static void ApplyLight(RuntimeMadeObject& element, const Lumiere& now, const Lumiere& wanted);
};
