#pragma once
class Backend;
class Storage;

void AddMedia(Backend& backend);          // pictures, films, sounds, documents and models that people uploaded
void AddDocuments(Backend& backend);      // quizzes, items, characters and whatever else has versions
int ForgetOldVersions(Storage& storage);  // answers how many have gone; see OldVersions.cpp
void AddSceneUses(Backend& backend);      // which of them scenes name
void AddTemplates(Backend& backend);      // scenes to begin with
void AddCatalogue(Backend& backend);      // models that everyone can place
