#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/Task.h"

namespace Quelt::UI {
enum class Answer;
}

// Work that would be lost if the person left now. Features say what they haven't saved yet, and whatever leads out of a
// room or ends the program asks first:
//
//   UnsavedWork::Add({.name = "scene", .count = &Count, .isSaving = &IsSaving, .save = &Save});
//   if (!co_await UnsavedWork::MayGo()) co_return;  // they stay
class UnsavedWork {
 public:
  static constexpr double LongestSave = 45;  // seconds
  struct Kind {
    std::string_view name;
    std::function<size_t()> count;           // changes that aren't saved
    std::function<bool()> isSaving;          // may also begin to save what needs no question
    std::function<Task<bool>()> save;        // whether it worked; the person hears why not
    std::function<void()> letGo;             // nothing is left, or the person doesn't want to save it
    std::function<std::string()> note = {};  // one more sentence for the question; may be empty
  };
  static void Add(Kind kind);
  static const std::vector<Kind>& All();
  static size_t Count();

  static bool IsSaving();
  static Task<> SavesEnd();  // or have taken too long

  // "Save before you leave?" `Other`: no. Every other answer stays.
  static Task<Quelt::UI::Answer> AskToSave(size_t count, const std::string& note = {});

  // Ends the typing and waits for saves that are under way. If something is left, the person is asked whether to save
  // it. Only "Don't save" lets work go.
  static Task<bool> MayGo();
};
