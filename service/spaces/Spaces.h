#pragma once
class Backend;

void AddSpaces(Backend& backend);
void AddScenes(Backend& backend);          // the scenes of a space
void AddPermissions(Backend& backend);     // who else may work on a scene
void AddElements(Backend& backend);        // what stands in a scene
void AddAnimations(Backend& backend);      // and how it moves
void AddApproval(Backend& backend);        // who may list it for everybody
void AddSharing(Backend& backend);         // links and codes that lead to a scene
void AddShownDocuments(Backend& backend);  // after the library; see ShownDocuments.h
