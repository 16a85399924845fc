// Lists what the demo device's voices say for each prompt word. A trailing comma keeps the intonation up, for words
// that begin a sentence. A leading comma puts the pause before a word that continues one.
#pragma once

struct Prompt {
  const char* word;
  const char* english;
  const char* russian;
};

inline constexpr Prompt kPrompts[] = {
    {"then", ", then", ", затем"},
    {"cycle", "at the roundabout,", "на круге,"},
    {"rapid", "sharp", "крутой"},
    {"1", "first", "первый"},
    {"2", "second", "второй"},
    {"3", "third", "третий"},
    {"4", "fourth", "четвёртый"},
    {"5", "fifth", "пятый"},
    {"6", "sixth", "шестой"},
    {"7", "seventh", "седьмой"},
    {"8", "eighth", "восьмой"},
    {"9", "ninth", "девятый"},
    {"keepcenter", "go straight ahead", "двигайтесь прямо"},
    {"turnleft", "turn left", "поворот налево"},
    {"turnright", "turn right", "поворот направо"},
    {"keepleft", "keep left", "держитесь левее"},
    {"keepright", "keep right", "держитесь правее"},
    {"uturn", "make a U-turn", "разворот"},
    {"uturnleft", "make a U-turn to the left", "разворот налево"},
    {"uturnright", "make a U-turn to the right", "разворот направо"},
    {"uturnasap", "turn round when possible", "развернитесь при первой возможности"},
    {"exit", "exit", "съезд"},
    {"exitleft", "exit on the left", "съезд налево"},
    {"finish", "you will reach your destination", "конец маршрута"},
    {"stop", "you will reach your next stop", "промежуточная точка"},
    {"mapchange", "the next map begins", "переход на другую карту"},
    {"rightthenleft", "turn right, then left", "направо, затем налево"},
    {"rightagainright", "turn right, then right again", "направо, и снова направо"},
    {"leftthenright", "turn left, then right", "налево, затем направо"},
    {"leftagainleft", "turn left, then left again", "налево, и снова налево"},
    {"afterbridge", "after the bridge", "после моста"},
    {"afterviaduct", "after the viaduct", "после эстакады"},
    {"aftercrossing", "after the level crossing", "после переезда"},
    {"beforebridge", "before the bridge", "перед мостом"},
    {"beforeviaduct", "before the viaduct", "перед эстакадой"},
    {"beforecrossing", "before the level crossing", "перед переездом"},
    {"fromsideway", "off the service road", "с дублёра"},
    {"fromyard", "out of the courtyard", "со двора"},
    {"tosideway", "onto the service road", "на дублёр"},
    {"tobridge", "onto the bridge", "на мост"},
    {"totunnel", "into the tunnel", "в тоннель"},
    {"underbridge", "under the bridge", "под мост"},
    {"underviaduct", "under the viaduct", "под эстакаду"},
    {"tocrossing", "over the level crossing", "на переезд"},
    {"tofuel", "to the fuel station", "на заправку"},
    {"toparking", "into the car park", "на стоянку"},
    {"toquay", "onto the embankment", "на набережную"},
    {"highwayentry", "onto the motorway", "на магистраль"},
    {"highwayexit", "and leave the motorway", "на съезд с магистрали"},
    {"toyard", "into the courtyard", "во двор"},
    {"toonewayroad", "into the one-way street", "на дорогу с односторонним движением"},

    {"in1000", "in one kilometre,", "через километр,"},
    {"in1500", "in one and a half kilometres,", "через полтора километра,"},
    {"nearestturnafter", "the next turn is in", "ближайший поворот через"},
    {"d600faraway", "more than 600 kilometres", "более чем 600 километров"},
    {"km", "kilometres", "километр"},
    {"km-a", "kilometres", "километра"},
    {"km-ov", "kilometres", "километров"},

    {"newroute", "new route", "маршрут изменён"},
    {"errorupdate", "traffic could not be updated", "не удалось обновить пробки"},
    {"sendjaminfo", "are you in a traffic jam?", "вы стоите в пробке?"},
    {"warnhighspeed", "you are driving too fast", "превышение скорости"},
    {"radars", "speed check", "контроль скорости"},
    {"appr2patrol", "police patrol", "патруль"},
    {"appr2badroad", "bad road", "плохая дорога"},
    {"appr2accident", "accident", "авария"},
    {"appr2closedroad", "road closed", "дорога перекрыта"},
    {"appr2tug", "tow truck", "эвакуатор"},
    {"appr2danger", "danger", "опасность"},
    {"approach", "caution", "внимание"},

    // The signs, cameras and places of ObjectClasses.cpp, by their acronyms.
    {"obgonz", "no overtaking", "обгон запрещён"},
    {"bumpsp", "speed bump", "искусственная неровность"},
    {"dngmhv", "dangerous junction", "опасный перекрёсток"},
    {"radar1", "speed camera", "камера"},
    {"radar2", "average speed check", "контроль средней скорости"},
    {"radar3", "camera at the traffic lights", "камера на светофоре"},
    {"fuel__", "fuel station", "заправка"},
    {"charge", "charging station", "зарядная станция"},
    {"parkin", "parking", "парковка"},
    {"garage", "garage", "автосервис"},
    {"hotel_", "hotel", "гостиница"},
    {"hostel", "hostel", "хостел"},
    {"campng", "camp site", "кемпинг"},
    {"restau", "restaurant", "ресторан"},
    {"cafe__", "café", "кафе"},
    {"pub___", "pub", "бар"},
    {"bakery", "bakery", "пекарня"},
    {"statio", "railway station", "вокзал"},
    {"busstn", "bus station", "автостанция"},
    {"harbor", "harbour", "порт"},
    {"airprt", "airport", "аэропорт"},
    {"market", "supermarket", "супермаркет"},
    {"shop__", "shop", "магазин"},
    {"bank__", "bank", "банк"},
    {"post__", "post office", "почта"},
    {"hospit", "hospital", "больница"},
    {"pharma", "pharmacy", "аптека"},
    {"police", "police", "полиция"},
    {"museum", "museum", "музей"},
    {"castle", "castle", "замок"},
    {"church", "church", "церковь"},
    {"viewpt", "viewpoint", "смотровая площадка"},
    {"theatr", "theatre", "театр"},
    {"school", "school", "школа"},
    {"sports", "sports ground", "стадион"},
    {"myplac", "your place", "ваше место"},
    {"import", "your place", "ваше место"},
};

// Series of prompts: "%d" stands for each number from the first to the last.
struct PromptSeries {
  Prompt pattern;
  int first;
  int last;
  int step;
};

inline constexpr Prompt kInMetres = {"in%04d", "in %d metres,", "через %d метров,"};
inline constexpr Prompt kNumber = {"d%d", "%d", "%d"};
inline constexpr Prompt kLimit = {"spd%03d", "speed limit %d", "ограничение %d"};
inline constexpr PromptSeries kPromptSeries[] = {
    {kInMetres, 100, 350, 50}, {kInMetres, 400, 900, 100}, {kNumber, 1, 19, 1},   {kNumber, 20, 90, 10},
    {kNumber, 100, 500, 100},  {kLimit, 5, 45, 5},         {kLimit, 50, 130, 10},
};

// A prompt that is a fading tone and no speech.
struct Chime {
  const char* word;
  double hertz;
  int ms;
};
inline constexpr Chime kChimes[] = {{"tick", 1800, 30}, {"bzdyn", 880, 450}};
