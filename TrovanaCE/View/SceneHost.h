// What a map view draws amid its map: the map renderer calls back when it is time. Core thread only.
#pragma once

class TrDeclutterGrid;

class SceneHost {
public:
  virtual ~SceneHost() = default;
  // The room that places and whatever else lies over the map will take in this frame; null when there is nothing. The
  // charts in view are open.
  virtual const TrDeclutterGrid* FindPlaceRoom() { return nullptr; }
  // Draws the route and the raised objects, above roads and areas and below the names.
  virtual void DrawScene() = 0;
  // Draws what lies on top of the whole map.
  virtual void DrawRouteManager() = 0;
};
