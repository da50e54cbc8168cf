#pragma once
#include "app/activity/motions/QueltMotionPreview.h"
#include "app/activity/talkers/NPC_Data.h"
#include "app/activity/talkers/QueltNpcLookPicker.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/controls/TextField.h"

class UnsavedForm;

namespace Quelt::Creator {

// The window in which somebody makes a talking character: first its look, then its name and what it says. It is tried
// out on a stage beside that, and put into the room for everybody.
class NPC_UI_Manager final : public Object {
 public:
  static constexpr size_t ShortestName = 3, ShortestMessage = 3;
  static void OnOpenMenu();
  static void OnCloseMenu();
  static bool IsOpen();

  void AddMessageField();
  void OnClickCreate();
  // Describes what is wrong with the fields; empty: nothing.
  static std::string CheckFields(const NPC_Data& data);

 private:
  struct Message {
    Ref<Node> row;
    Ref<::Label> title;
    Ref<TextField> text;
    Ref<DropDown> expression, animation;
    Ref<QueltButton> play;
  };
  void Build();
  void BuildForm(Node& parent);
  void ShowLooks(bool looks);
  void PreviewLook(const std::string& url);
  void OnLookChosen(const std::string& url);
  void KeepLook();  // the one they had
  void OnBody(bool stands);
  void RemoveMessageField(Node& row);
  void NameMessages();
  void TryGesture(size_t message);
  size_t IndexOf(const Node& row) const;
  NPC_Data Data() const;
  bool IsWritten() const;
  Task<bool> Save();
  Task<> Leave();  // asks first if something is written

  Own<CreatorModal> modal_;
  Ref<QueltNpcLookPicker> looks_;
  Ref<QueltMotionPreview> stage_;
  Ref<Node> form_, messagesHolder_;
  Ref<UnsavedForm> unsaved_;
  Ref<TextField> name_;
  Ref<Slider> talkDistance_, hearDistance_;
  Ref<Toggle> onMap_;
  Ref<DropDown> order_, language_;
  Ref<::Label> error_;
  std::vector<Message> messages_;
  std::string avatarLink_, previewedLink_;
  int playing_ = -1;  // the message whose gesture is tried
};

}  // namespace Quelt::Creator
