#pragma once
#include <optional>

#include "app/interface/widgets/QueltButton.h"
#include "app/together/bot/BotMessages.h"
#include "base/Task.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"

// The window in which one asks the chat-bot, and reads what it answers. Whoever opens it stands still meanwhile. An
// answer to everybody opens it for the others with the messages alone: they walk on.
class ChatBotWindow final : public Component {
 public:
  static constexpr float Width = 400, Highest = 620, HighestMessages = 300;
  static ChatBotWindow& Make();  // hidden

  Event<> closing, follow, sendAll, send;
  Event<int> lookChosen;
  Ref<TextField> messageField;
  std::string look;  // of the bot, for the picture beside what it says

  enum class Shown : uint8_t { Nothing, Messages, All };
  void Show(Shown what);
  Shown shown() const { return shown_; }
  void ShowLooks(int count, int chosen);
  void LetChooseLook(bool may);
  void ShowFollowing(bool follows);

  // Shows the question at once, and that the bot is thinking until `Answered` is called.
  void Ask(const sentMessage& asked);
  bool Answered(int32_t id);  // false: it was asked elsewhere
  void Withdraw(int32_t id);  // it failed
  // Lays the whole text out, and uncovers it bit by bit.
  Task<> Write(std::string who, std::string words, bool mine, float seconds);

  void OnLateFrame() override;
  void OnDisable() override;

 private:
  struct Line {
    Ref<Node> row;
    Ref<Label> words;
    int heading = 0;  // characters that are seen at once
  };
  struct Waiting {
    int32_t id;
    Ref<Node> question, thinking;
  };
  void Build();
  void BuildWriting(Node& card);
  Line AddLine(const std::string& who, const std::string& words, bool mine);
  void AddFace(Node& row, const std::string& who);
  void ToEnd();
  void Place();
  bool AtEnd() const;

  Ref<Node> card_, tools_, writing_, veil_;
  Ref<Box> lines_;
  Ref<ScrollView> scroll_;
  Ref<DropDown> looks_;
  Ref<Quelt::UI::QueltButton> follow_;
  std::vector<Waiting> waiting_;
  Live<std::optional<Quiet>> quiet_;
  Shown shown_ = Shown::Nothing;
  bool writesOn_ = false;
};
