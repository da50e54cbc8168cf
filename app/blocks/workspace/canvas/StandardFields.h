#pragma once
#include <functional>
#include <map>
#include <optional>

#include "app/blocks/workspace/canvas/BlockField.h"
#include "base/Event.h"
#include "base/PerRun.h"

struct DropdownList;

// Where one types a number or a text.
class TypedField : public BlockField {
 public:
  using BlockField::BlockField;
  static bool Suits(const BlockDefinition& block, const ParameterDefinition& asked);
  virtual bool TakesWords() const;  // otherwise numbers

  std::string Shown() const override;
  float Width() const override;
  void Paint(const BlockPen& pen, const Rect& area) const override;
  void Press() override;
  bool IsTyped() const override { return true; }

 private:
  mutable BlockWord::Shared word_;
};

// Where one picks from a list, which may change with the space or depend on another input of the block.
class ChoiceField : public BlockField {
 public:
  using BlockField::BlockField;
  static bool Suits(const BlockDefinition& block, const ParameterDefinition& asked);

  struct Option {
    std::string value, words;
  };
  // Offered by a list that has nothing to choose yet, and makes the first: "New message".
  struct Maker {
    std::string labelKey;
    Action<> make;
    bool opens = false;  // what the label names, where people make one
  };
  static inline PerRun<std::map<std::string, Maker, std::less<>>> makers;                    // by the key of the list
  static inline PerRun<std::function<std::optional<Maker>(std::string_view list)>> toolFor;  // asked about others
  virtual std::vector<Option> Options() const;
  std::string First() const override;
  std::string Shown() const override;
  std::string Fitting() const override;
  float Width() const override;
  void Paint(const BlockPen& pen, const Rect& area) const override;
  void Press() override;

 protected:
  virtual float Before() const { return 0; }  // room for a sign before the words
  const BlockWord::Shared& word() const { return word_; }

 private:
  static std::optional<Maker> MakerOf(std::string_view list);
  std::string Say(const std::string& value) const;
  std::string Linked() const;   // what is chosen in the input on which this one depends
  std::string Nothing() const;  // how it reads when nothing is chosen
  bool IsGone(const DropdownList* list) const;
  mutable BlockWord::Shared word_;
};

// Whom something is for. "Whoever caused it" isn't offered in scripts whose event nobody causes.
class AudienceField final : public ChoiceField {
 public:
  using ChoiceField::ChoiceField;
  static bool Suits(const BlockDefinition& block, const ParameterDefinition& asked);
  std::vector<Option> Options() const override;
  std::string Below(const BlockDefinition& event) const override;
};

// A colour, which shows before its name.
class ColourField final : public ChoiceField {
 public:
  using ChoiceField::ChoiceField;
  static bool Suits(const BlockDefinition& block, const ParameterDefinition& asked);
  void Paint(const BlockPen& pen, const Rect& area) const override;

 protected:
  float Before() const override { return 22; }
};
