#pragma once
#include "app/lab/chemistry/SubstanceDef.h"
#include "base/Event.h"
#include "base/PerRun.h"

namespace Quelt::Interactables {

// All substances and reactions: those of the program, those that the scene brings along, and those that whoever plays
// here has made. Pointers and lists are to be used at once: they end with the next change.
class LabSubstances {
 public:
  static const SubstanceDef* Get(std::string_view id);  // none if nobody knows it
  static const ReactionDef* Reaction(std::string_view id);
  static const std::vector<SubstanceDef>& All();
  static const std::vector<ReactionDef>& AllReactions();
  static std::vector<const SubstanceDef*> Offered();  // in lists, by their names; only what the scene offers
  static inline PerRun<Event<>> Changed;
  static inline PerRun<Event<>> Offering;  // somebody is shown a list: whoever keeps their own has them read

  // In the order in which they are tried. One's own count only once the scene carries them, so that a mix does the same
  // on every device.
  struct Known {
    const ReactionDef* reaction;
    uint64_t needs;  // see Mark; of all that it uses
  };
  static const std::vector<Known>& Reactions();
  static uint64_t Mark(std::string_view id) { return 1ull << (std::hash<std::string_view>()(id) % 64); }

  // While it lives, this reaction is tried last, in place of the known one with its id.
  class Trial {
   public:
    explicit Trial(ReactionDef reaction);
    ~Trial();
    Trial(const Trial&) = delete;
  };

  // ---- what whoever plays here has made
  static void SetMine(std::vector<SubstanceDef> substances);
  static void SetMine(std::vector<ReactionDef> reactions);
  static bool IsOnlyMine(std::string_view substance);  // others here don't have it
  // ---- what belongs to the scene. Each call replaces what the last scene had
  static void Carry(const Json& carried);                  // "subs" and "reactions"; a null: it has none
  static void Offer(std::vector<std::string> substances);  // none: all
  // For a scene: these of the substances, and all reactions between them and those of the program. What the scene has
  // stays as it is, as another maker may have changed it; but for `saved`, which whoever plays here has just made.
  static Json CarryFor(const std::vector<std::string>& substances, std::string_view saved = {});

  static Color IndicatorAt(float ph);  // of the universal indicator
};

}  // namespace Quelt::Interactables
