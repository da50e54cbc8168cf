#pragma once
#include <functional>

#include "app/interface/kit/QueltUIFactory.h"
#include "base/Event.h"

namespace Quelt::UI {

// Asks the user to type one or more values, in a card over everything else.
class QueltPrompt final : public Component {
 public:
  struct Field {
    std::string labelKey, value, placeholderKey;
    bool multiline = false;
    int limit = 0;  // 0: none
    bool secret = false;
  };
  using Values = std::vector<std::string>;
  // Answers what is wrong with the values, or nothing.
  using Check = std::function<std::string(const Values&)>;

  static void Ask(std::string_view title, std::string_view message, const std::vector<Field>& fields,
                  std::string_view confirmKey, Check validate, Action<const Values&> done, Action<> cancel = {});
  static bool IsOpen();
  static void Close();            // answers nobody
  static QueltPrompt* Current();  // none while nothing is asked

  // For answers that somebody else has to judge: the card waits for that, until Retry or Close.
  bool waits = false;
  // Says the problem in place of the message. What was wrong is to be typed anew.
  void Retry(std::string_view problem, bool wrong = true);

  void OnFrame() override;

 private:
  void Build(std::string_view title, std::string_view message, const std::vector<Field>& fields,
             std::string_view confirmKey);
  void AddField(Node& card, const Field& field, size_t index);
  void Submit();
  void Cancel();
  void Wait();
  std::vector<Ref<QueltField>> boxes_;
  Check check_;
  Action<const Values&> answered_;
  Action<> cancelled_;
  Ref<Node> busy_;
  bool closing_ = false, waiting_ = false;
};

}  // namespace Quelt::UI
