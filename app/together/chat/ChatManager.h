#pragma once
#include "app/interface/widgets/QueltButton.h"
#include "app/together/chat/ChatPhotonManager.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"

// The panel beside the rail in which one reads and writes what people say in the room. It shows the newest messages;
// the earlier ones come when one asks for them.
class ChatManager final : public Component {
 public:
  static constexpr float Width = 300, Highest = 560;
  static constexpr size_t AtFirst = 14, AtOnce = 40;  // messages: as many as are seen, and each time one asks
  static inline Only<ChatManager> Instance;

  static void Build(Node& screen);
  static bool IsOpen() { return Instance && Instance->panel_->active(); }
  static bool IsSeen();  // open, and nothing lies over it
  static Node* Card() { return IsOpen() ? Instance->card_.Get() : nullptr; }
  static void Toggle() {
    if (Instance) Instance->OnClickChat(!IsOpen());
  }
  static int Unread() { return ChatPhotonManager::Instance ? ChatPhotonManager::Instance->unread : 0; }
  // What somebody wrote, on a plate: one's own words at the right. The chat-bot's messages look the same.
  static Label& FillRow(Node& row, std::string_view sender, std::string_view text, bool mine, float widest);
  static constexpr float FaceSize = 26, FaceGap = 6;
  static void PutBeside(Node& row, Box& face);  // of whoever said it
  void OnClickChat(bool open);
  void OnClickSendMessage();
  void scrollDownDirectly();

  void OnCreate() override { Instance = this; }
  void OnLateFrame() override;

 private:
  void Fill(Node& root);
  void Place();
  Vector2 TakenByTools() const;  // of the left and of the bottom, while somebody edits
  void ShowFrom(size_t first);
  void AddRow(const ChatPhotonManager::Message& message);
  void Submitted(const std::string&);
  bool AtEnd() const;

  Ref<Node> panel_, card_, arrow_, earlier_, nothing_;
  Ref<Box> rows_;
  Ref<ScrollView> scroll_;
  Ref<TextField> field_;
  Vector2 taken_;               // by the tools for editing
  size_t first_ = 0, end_ = 0;  // of the messages that have a row
  bool writesOn_ = false;       // Enter has sent: the keyboard stays with the field
};
