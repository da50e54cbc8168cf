/*
 * Declares the window for a quiz's settings, which is built and shown by its constructor, so
 * whoever makes it has only to keep it.
 */
#pragma once
#include <functional>

#include "app/activity/questions/QuizDef.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

class QuizStudio;

// How a quiz is graded, played and shared, and in which languages it is.
class QuizSettingsWindow final : public Object {
 public:
  explicit QuizSettingsWindow(QuizStudio& studio);

 private:
  void Build();
  void AddGrading(Node& page);
  void AddPlaying(Node& page);
  void AddPrivacy(Node& page);
  void AddLanguages(Node& page);
  void AddSharing(Node& page);
  void Change(const std::function<void(QuizDef&)>& change);
  void Switch(Node& page, std::string_view key, bool QuizSettings::* setting, bool hint = true);
  void Numbers(Node& page, std::string_view key, int QuizSettings::* setting, std::vector<int> values,
               const std::function<std::string(int)>& words);
  void Words(Node& page, std::string_view key, std::string QuizSettings::* setting,
             const std::vector<const char*>& values);

  // The quiz is reached through the studio each time and not stored here.
  Ref<QuizStudio> studio_;
  // Set by the constructor and emptied on closing, while this object stays with its owner.
  Own<CreatorModal> modal_;
};

}  // namespace Quelt::Creator
