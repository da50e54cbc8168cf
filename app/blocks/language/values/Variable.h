#pragma once
#include "base/Event.h"
#include "base/PerRun.h"

enum class VariableType : int32_t { Float, Int, Bool, String };

// A variable of the block language. Every change is told, also one to the same value; one of another type changes
// nothing.
class Variable final : public Object {
 public:
  std::string Key;
  const VariableType Type;
  bool IsSceneScope = false;
  std::string PageId;           // of the page that has it, as the room knows it
  std::string DeclaredDefault;  // what a reset returns to
  Event<Variable&> ValueChanged;

  Variable(std::string key, float value);
  // As it was declared. Text that is none of its type reads as 0, false or nothing.
  Variable(std::string key, VariableType type, std::string_view defaultValue = "0");

  float Float() const { return number_; }
  int32_t Int() const { return whole_; }
  bool Bool() const { return truth_; }
  const std::string& String() const { return text_; }
  void ChangeValue(float value);
  void ChangeIntValue(int32_t value);
  void ChangeBoolValue(bool value);
  void ChangeStringValue(std::string value);
  std::string ResetToDefault();  // the value it has now, as text

  // The same for every type, as inputs of blocks read it.
  float AsNumber() const {
    switch (Type) {
      case VariableType::Float: return number_;
      case VariableType::Int: return static_cast<float>(whole_);
      case VariableType::Bool: return truth_;
      case VariableType::String: return TextAsNumber(0);
    }
    return 0;
  }
  float TextAsNumber(float otherwise) const;
  std::string AsText() const;
  bool IsNumeric() const { return Type == VariableType::Float || Type == VariableType::Int; }

  // Changes made by scripts. Whole numbers are rounded; a text that is no number changes nothing. The room hears of it
  // a moment later, with all changes made meanwhile.
  void Set(float number);
  void Set(const std::string& text);
  void Add(float amount);
  void Apply(std::string_view text);  // the same as Set, without telling the room: it is where that came from

  struct Word {
    static std::string_view Of(VariableType type);  // as it is stored: "number", "int", "bool", "string"
    static VariableType Type(std::string_view word);
  };

 private:
  friend struct VariableNews;
  enum class Untold : uint8_t { Nothing, Added, Set };
  void Note(Untold how, float amount) {
    if (untold_ == Untold::Nothing) [[unlikely]]
      NoteFirst();
    if (how == Untold::Set) untold_ = how;
    if (untold_ == Untold::Nothing) untold_ = how;
    added_ += amount;
  }
  void NoteFirst();
  void Put(float number);

  float number_ = 0;
  int32_t whole_ = 0;
  bool truth_ = false;
  Untold untold_ = Untold::Nothing;
  double added_ = 0;
  std::string text_;
};
