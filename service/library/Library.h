#pragma once
class Backend;

void AddMedia(Backend& backend);      // pictures, films, sounds, documents and models that people uploaded
void AddDocuments(Backend& backend);  // quizzes, items, characters and whatever else has versions
void AddCatalogue(Backend& backend);  // models that everyone can place
