#pragma once
#include "app/interface/cover/RoomOpening.h"
#include "app/space/elements/ElementFeature.h"
#include "app/together/bot/BotFollow.h"
#include "app/together/bot/BotMessages.h"
#include "base/Only.h"
#include "base/Task.h"

class ChatBotWindow;
class InteractionObjectSpawner;

// Where the chat-bot stands in a space, and what it looks like at first.
struct ChatBotBlock {
  int look = 0;
  FIELDS(look)
};

// The chat-bot of a space: somebody to whom one goes, or presses F3, to ask something in writing. The service answers
// about the room and what stands in it; for those who may edit, it also changes that. One asks for oneself, or for
// everybody in the room.
class ChatBotManager final : public ElementFeature<ChatBotBlock> {
 public:
  static constexpr const char *Kind = "chatbot", *Name = "Nirk", *LooksKey = "QUELT.Bot.Looks";
  static constexpr float playerMessageSpeed = 17, answerSpeed = 20;  // characters a second
  static inline Only<ChatBotManager> Instance;

  std::vector<std::string> avatarsLinks;  // its looks
  std::vector<sentMessage> messageQueue;  // what it still has to say; the oldest first
  bool alreadyTyping = false;

  void sendMessage() { Ask(false); }
  void OnClickDiffuse() { Ask(true); }
  void onClickUiBtn();
  void onClickReturn();
  void OnClickFollow();
  void OnClickSpawnAvatar(int look);
  void setMessageInField(const std::string& text);
  void DiffuseMessage(int32_t id, const std::string& username, const std::string& message, const std::string& result,
                      int32_t language);
  static float TypingSeconds(std::string_view text);  // of an answer

  ChatBotWindow& window() const { return *window_; }
  Node* avatar() const { return avatar_.Get(); }
  BotFollow* botFollow() const;

  bool HidesWords() const override { return true; }
  void OnCreate() override;
  void OnFrame() override;
  void OnLateFrame() override;
  void OnDisable() override;
  void OnDestroy() override;

 protected:
  void OnBlock() override;

 private:
  void Ask(bool everybody);
  Task<> Ask(sentMessage asked, bool everybody);
  void Queue(sentMessage exchange);
  Task<> CheckQueue();
  Task<> TypeMessageResult(sentMessage exchange, bool atOnce);
  Task<> LoadLook(int look, int ticket);
  void LookAnswered();
  void Wear(Node& model);
  void Gesture(int status, int from, int to);

  Ref<Node> body_, avatar_;
  Ref<Animator> anim_;
  Ref<ChatBotWindow> window_;
  Ref<InteractionObjectSpawner> spawner_;
  Ref<Node> plate_;
  RoomOpening::Wait cover_;
  int look_ = -1, ticket_ = 0;
  std::vector<std::string> asked_;  // the latest questions
};
