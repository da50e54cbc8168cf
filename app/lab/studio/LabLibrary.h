#pragma once
#include "app/lab/chemistry/LabSubstances.h"
#include "app/making/documents/QueltLibraryStore.h"

namespace Quelt::Interactables {

// The substances and reactions that whoever is signed in has made. What they save while they edit a scene goes along
// with the scene, so that it reacts the same for everybody.
class LabLibrary {
 public:
  template <class Def>
  struct Document : Creator::ILibraryDoc {
    Def definition;
    void ListFields(RecordFields& fields) { definition.ListFields(fields); }
  };
  template <class Def>
  using Store = Creator::QueltLibraryStore<Document<Def>>;
  static Store<SubstanceDef>& Substances();
  static Store<ReactionDef>& Reactions();

  static void Load();
  static bool MineRead() { return Substances().MineRead() && Reactions().MineRead(); }
  // A changed definition, or a new one. The answer is whether it is kept; the user has been told.
  static Task<bool> Save(SubstanceDef substance);
  static Task<bool> Save(ReactionDef reaction);
  static std::string NewId(std::string_view prefix);

  static void Boot();
};

}  // namespace Quelt::Interactables
