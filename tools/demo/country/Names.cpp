#include "country/Names.h"

#include <array>
#include <span>

#include "country/Landscape.h"
#include "country/Random.h"

namespace demo {

namespace {

using Words = std::span<const char16_t* const>;

constexpr const char16_t* kTowns[] = {
    u"Kamengrad", u"Lipovac",    u"Staribrod", u"Jablanovo",   u"Vinograd",    u"Bijela Luka", u"Orahovo",
    u"Crnopolje", u"Višnjevac",  u"Zelenjak",  u"Novi Most",   u"Vrbovac",     u"Kruškovo",    u"Jezerane",
    u"Brestovo",  u"Donja Lipa", u"Žitnjak",   u"Ribarić",     u"Borovo Selo", u"Šumarice",    u"Kestenovac",
    u"Solinac",   u"Mlinište",   u"Trešnjevo", u"Gornja Lipa", u"Dubravice",   u"Pčelarica",   u"Hrastovac",
    u"Maslinik",  u"Topolje",    u"Čempresi",  u"Vodenica",    u"Javorje",     u"Smrekovo",    u"Ružičnjak",
    u"Svetionik", u"Medvjeđak",  u"Klisura",   u"Sunčani Dol", u"Školjić"};
constexpr const char16_t* kCyrillicTowns[] = {
    u"Заречное",   u"Белогорье", u"Ольховка",      u"Сосновый Мыс", u"Каменка",  u"Липки",         u"Озёрное",
    u"Новый Мост", u"Берёзовка", u"Старая Гавань", u"Вишнёвое",     u"Ключи",    u"Рябиновка",     u"Светлое",
    u"Подгорье",   u"Мельники",  u"Ясенево",       u"Чайкино",      u"Медвежье", u"Кленовая Роща", u"Красный Яр",
    u"Журавли",    u"Тополёк",   u"Песчаное",      u"Ветряки",      u"Дубрава",  u"Еловое",        u"Большие Луга",
    u"Малые Луга", u"Родники",   u"Утёс",          u"Маячное"};
constexpr const char16_t* kStreets[] = {
    u"Lipova ulica",       u"Ribarska ulica",       u"Vrtna ulica",        u"Školska ulica",
    u"Pekarska ulica",     u"Mlinska ulica",        u"Jabukova ulica",     u"Zvonarska ulica",
    u"Kovačka ulica",      u"Sunčana ulica",        u"Kestenova ulica",    u"Bačvarska ulica",
    u"Ulica tri zvijezde", u"Lončarska ulica",      u"Vinogradska ulica",  u"Staklarska ulica",
    u"Ružina ulica",       u"Knjižarska ulica",     u"Tkalačka ulica",     u"Javorova ulica",
    u"Ulica 1. maja",      u"Zidarska ulica",       u"Lavandin put",       u"Brijestova ulica",
    u"Medarska ulica",     u"Ulica starih jarbola", u"Slastičarska ulica", u"Orahova ulica",
    u"Češljarska ulica",   u"Solarska ulica",       u"Stube svjetionika",  u"Maslinova ulica",
    u"Užarska ulica",      u"Trešnjin put",         u"Urarska ulica",      u"Brezova ulica",
    u"Šetalište galebova", u"Ulica kamenorezaca",   u"Hrastova ulica",     u"Galebov prolaz",
    u"Lađarska ulica",     u"Poljska ulica",        u"Bukova ulica",       u"Ulica sjevernog vjetra",
    u"Krojačka ulica",     u"Jelova ulica",         u"Jezerska ulica",     u"Ulica četiri bunara",
    u"Drvarska ulica",     u"Kapetanska ulica",     u"Smokvina ulica",     u"Ulica duge",
    u"Đurđicina ulica",    u"Vrbova ulica",         u"Livadska ulica",     u"Izvorska ulica",
    u"Ulica malog vrta",   u"Svilarska ulica",      u"Cerova ulica",       u"Borova ulica"};
constexpr const char16_t* kCyrillicStreets[] = {
    u"Садовая улица",     u"Школьная улица",    u"Озёрная улица",   u"улица Кузнецов",     u"Липовая аллея",
    u"Мельничная улица",  u"Вишнёвая улица",    u"Рыбацкая улица",  u"улица Пекарей",      u"Солнечная улица",
    u"Берёзовая улица",   u"Полевая улица",     u"улица 1 Мая",     u"Гончарная улица",    u"Ключевая улица",
    u"Кленовая улица",    u"улица Звездочётов", u"Яблоневая улица", u"Каретный переулок",  u"Луговая улица",
    u"Сиреневая улица",   u"Лодочная улица",    u"улица Ткачей",    u"Сосновая улица",     u"Тихий переулок",
    u"Парковая улица",    u"улица Семи Ветров", u"Ореховая улица",  u"Часовой переулок",   u"Речная улица",
    u"Колокольная улица", u"Зелёная улица",     u"Медовая улица",   u"улица Старых Мачт",  u"Заводская улица",
    u"Рябиновая улица",   u"Каштановая улица",  u"Ясная улица",     u"улица Стекольщиков", u"Пионовая улица",
    u"Дубовая улица",     u"Подгорная улица"};
constexpr const char16_t* kMainStreets[] = {
    u"Glavna ulica",       u"Lučka avenija",       u"Avenija slobode",    u"Kolodvorska avenija", u"Zapadna avenija",
    u"Jezerska cesta",     u"Sveučilišna avenija", u"Istočna avenija",    u"Cesta svjetionika",   u"Južna avenija",
    u"Brodska cesta",      u"Kamena cesta",        u"Avenija lipa",       u"Cesta triju mostova", u"Sjeverna avenija",
    u"Morska avenija",     u"Vinogradska cesta",   u"Avenija kartografa", u"Ribarska cesta",      u"Avenija mira",
    u"Stara carska cesta", u"Zvjezdana avenija",   u"Cesta prema moru",   u"Avenija vjetra",      u"Kružna cesta",
    u"Parkovna avenija",   u"Avenija pomoraca",    u"Sajamska cesta",     u"Avenija zvonika",     u"Mostna avenija",
    u"Avenija galebova",   u"Cesta staklara"};
constexpr const char16_t* kCyrillicMainStreets[] = {
    u"Главная улица",        u"проспект Мира",      u"Портовый проспект",        u"Вокзальная улица",
    u"Северный проспект",    u"Озёрное шоссе",      u"Университетский проспект", u"Южное шоссе",
    u"Каменная дорога",      u"Восточный проспект", u"Морской проспект",         u"Садовый проспект",
    u"проспект Картографов", u"Старая дорога",      u"Звёздный проспект"};
constexpr const char16_t* kHighways[] = {
    u"Kamengradska cesta", u"Solna cesta",     u"Kraljevska cesta", u"Primorska cesta",  u"Vinska cesta",
    u"Planinska cesta",    u"Jantarska cesta", u"Dolinska cesta",   u"Karavanska cesta", u"Obalna cesta",
    u"Ravničarska cesta",  u"Svilena cesta",   u"Kovačka cesta",    u"Pastirska cesta",  u"Otočka cesta"};
constexpr const char16_t* kCyrillicHighways[] = {
    u"Соляной тракт", u"Приморское шоссе", u"Горное шоссе",  u"Царский тракт",    u"Долинное шоссе",
    u"Лесное шоссе",  u"Янтарный тракт",   u"Степное шоссе", u"Ярмарочный тракт", u"Береговое шоссе"};
constexpr const char16_t* kCountryRoads[] = {
    u"Poljska cesta", u"Zečja cesta",    u"Livadska cesta", u"Šumska cesta",  u"Lisičja cesta", u"Tiha cesta",
    u"Bukova cesta",  u"Vjetrena cesta", u"Jelenja cesta",  u"Sunčana cesta", u"Kozja cesta",   u"Hrastova cesta",
    u"Vodena cesta",  u"Cvjetna cesta",  u"Ptičja cesta",   u"Borova cesta",  u"Rosna cesta",   u"Medena cesta"};
constexpr const char16_t* kCyrillicCountryRoads[] = {u"Полевая дорога",    u"Лесная дорога",    u"Луговая дорога",
                                                     u"Заячья дорога",     u"Берёзовая дорога", u"Пчелиная дорога",
                                                     u"Ягодная дорога",    u"Тихая дорога",     u"Хлебная дорога",
                                                     u"Журавлиная дорога", u"Ивовая дорога",    u"Грибная дорога"};
constexpr const char16_t* kWoods[] = {u"Velika šuma", u"Medvjeđa šuma", u"Tiha šuma",  u"Crni vrh",
                                      u"Vilina šuma", u"Jelenji gaj",   u"Sovin gaj",  u"Vučji lug",
                                      u"Kraljev lug", u"Borik",         u"Divlji lug", u"Lisičja šuma"};
constexpr const char16_t* kCyrillicWoods[] = {u"Тёмный лес",     u"Журавлиный бор", u"Старый бор",  u"Лисий лес",
                                              u"Берёзовая роща", u"Волчий лог",     u"Дальний лес", u"Совиная роща",
                                              u"Ельник",         u"Царский лес"};

// Large countries need more names than the lists have. Further towns are named after trees, and further streets get a
// prefix.
constexpr const char16_t* kTrees[] = {u"Hrast",  u"Javor",  u"Brest",  u"Buk",   u"Lip",   u"Vrb", u"Orah",
                                      u"Kesten", u"Jablan", u"Smrek",  u"Bor",   u"Topol", u"Cer", u"Drijen",
                                      u"Grab",   u"Šipk",   u"Lijesk", u"Malin", u"Kupin"};
constexpr const char16_t* kTreeEndings[] = {u"ovac",     u"ovo",    u"ik",       u"ovica",   u"ovci",
                                            u"ovo Selo", u"ov Dol", u"ova Gora", u"ov Brod", u"ova Luka"};
constexpr const char16_t* kCyrillicTrees[] = {u"Ольх",  u"Сосн",  u"Берёз", u"Дуб",  u"Лип", u"Клен",
                                              u"Рябин", u"Терн",  u"Вяз",   u"Ел",   u"Бук", u"Граб",
                                              u"Верб",  u"Калин", u"Малин", u"Пихт", u"Кедр"};
constexpr const char16_t* kCyrillicTreeEndings[] = {u"овка",      u"ово",      u"овец",       u"овый Яр",
                                                    u"овая Роща", u"овый Мыс", u"овая Горка", u"овые Луга",
                                                    u"овый Ключ", u"овичи"};
constexpr const char16_t* kWhich[] = {u"Gornja ", u"Donja ", u"Nova ", u"Mala ", u"Stara ", u"Duga ", u"Kriva "};
constexpr const char16_t* kCyrillicWhich[] = {u"Верхняя ", u"Нижняя ",  u"Новая ",  u"Малая ",
                                              u"Старая ",  u"Большая ", u"Дальняя "};

std::u16string Numbered(std::u16string name, size_t number) {
  name += u' ';
  for (const char digit : std::to_string(number)) name += static_cast<char16_t>(digit);
  return name;
}

std::u16string Compound(Words beginnings, Words endings, uint32_t number) {
  const size_t count = beginnings.size() * endings.size();
  // A stride that is coprime to the count visits every combination, and makes consecutive names differ.
  const size_t pick = number * size_t{77} % count;
  const std::u16string name = std::u16string(beginnings[pick % beginnings.size()]) + endings[pick / beginnings.size()];
  return number < count ? name : Numbered(name, number / count + 1);
}

// Once the list is used up, a name gets a prefix if its ending agrees with the prefixes, and a number otherwise.
std::u16string PickStreet(Words words, Words which, std::u16string_view ending, uint32_t number) {
  const std::u16string name = words[number % words.size()];
  const size_t round = number / words.size();
  if (round == 0) return name;
  if (round > which.size() || !name.ends_with(ending)) return Numbered(name, round + 1);
  return which[round - 1] + name;
}

std::u16string Pick(Words words, uint32_t number) {
  const std::u16string name = words[number % words.size()];
  return number < words.size() ? name : Numbered(name, number / words.size() + 1);
}

struct PlaceWords {
  std::string_view acronym;
  std::array<const char16_t*, 6> latin;
  std::array<const char16_t*, 6> cyrillic;
};
constexpr PlaceWords kPlaces[] = {
    {"RESTAU",
     {u"Kod starog ribara", u"Zlatna haringa", u"Konoba Lanterna", u"Tri jarbola", u"Bijeli galeb", u"Vinska kuća"},
     {u"Старый рыбак", u"Золотая селёдка", u"Три мачты", u"Белая чайка", u"Печка", u"Добрый повар"}},
    {"CAFE__",
     {u"Café Čempres", u"Kavana Jutro", u"Café Šalica", u"Mala pauza", u"Café Žar", u"Pod satom"},
     {u"Кофейня «Утро»", u"Чашка", u"Под часами", u"Корица", u"Перерыв", u"Кофе и кот"}},
    {"PUB___",
     {u"Pijani kit", u"Bačva", u"Crno sidro", u"Kod kapetana", u"Stara pumpa", u"Hmelj"},
     {u"Пьяный кит", u"Бочка", u"Чёрный якорь", u"У капитана", u"Хмель", u"Старый насос"}},
    {"BAKERY",
     {u"Pekara Klas", u"Topli kruh", u"Pekara Žito", u"Zlatna korica", u"Pekara Čvorak", u"Mlin i peć"},
     {u"Колос", u"Тёплый хлеб", u"Булочная № 1", u"Золотая корка", u"Сдоба", u"Мельница"}},
    {"FUEL__",
     {u"Lirna gorivo", u"Otok Petrol", u"Kap", u"Lirna gorivo", u"Kap", u"Otok Petrol"},
     {u"Капля", u"Остров Ойл", u"Капля", u"Остров Ойл", u"Капля", u"Остров Ойл"}},
    {"HOTEL_",
     {u"Hotel Luka", u"Grand hotel Lirna", u"Hotel Vidikovac", u"Pansion Ruža", u"Hotel Svjetionik", u"Stari grad"},
     {u"Гостиница «Гавань»", u"Гранд-отель", u"Маяк", u"Пансион «Роза»", u"Старый город", u"Панорама"}},
    {"MARKET",
     {u"Košarica", u"Tržnica 24", u"Otočni market", u"Košarica", u"Dućan kod Ane", u"Otočni market"},
     {u"Корзинка", u"Рынок 24", u"Островок", u"Корзинка", u"Лавка у Анны", u"Островок"}},
    {"SHOP__",
     {u"Knjižara Slovo", u"Cvjećara Lila", u"Alat i boje", u"Cipelar", u"Kod urara", u"(Stara) Staklarna"},
     {u"Книги", u"Цветы", u"Инструменты", u"Обувь", u"Часовщик", u"(Старый) Стекольщик"}},
    {"BANK__",
     {u"Otočna banka", u"Štedionica Lirna", u"Otočna banka", u"Banka Sidro", u"Štedionica Lirna", u"Banka Sidro"},
     {u"Островной банк", u"Сберкасса", u"Островной банк", u"Банк «Якорь»", u"Сберкасса", u"Банк «Якорь»"}},
    {"PHARMA",
     {u"Ljekarna Melem", u"Ljekarna Kadulja", u"Ljekarna Lipa", u"Stara ljekarna", u"Ljekarna Ruža", u"Ljekarna Ćuk"},
     {u"Аптека «Липа»", u"Шалфей", u"Старая аптека", u"Аптека № 7", u"Роза", u"Здравие"}},
    {"MUSEUM",
     {u"Muzej pomorstva", u"Gradski muzej", u"Muzej stakla", u"Kuća satova", u"Muzej vjetra", u"Galerija Luka"},
     {u"Музей моря", u"Городской музей", u"Музей стекла", u"Дом часов", u"Музей ветра", u"Галерея"}},
    {"CHURCH",
     {u"Sveti Nikola", u"Crkva na brijegu", u"Gospa od mora", u"Stara kapela", u"Sveti Luka", u"Sveta Ana"},
     {u"Никольский храм", u"Храм на горе", u"Морская часовня", u"Старая часовня", u"Храм Луки", u"Аннинский храм"}},
    {"THEATR",
     {u"Gradsko kazalište", u"Malo kazalište", u"Kino Otok", u"Opera", u"Kazalište lutaka", u"Ljetna pozornica"},
     {u"Городской театр", u"Малый театр", u"Кино «Остров»", u"Опера", u"Театр кукол", u"Летняя сцена"}},
    {"PARKIN",
     {u"Parking Luka", u"Garaža Centar", u"Parking Platana", u"Parking", u"Garaža Sidro", u"Parking Sajam"},
     {u"Парковка", u"Паркинг «Центр»", u"Стоянка", u"Парковка «Якорь»", u"Паркинг", u"Стоянка у рынка"}},
    {"SCHOOL",
     {u"Prva škola", u"Škola kod lipe", u"Glazbena škola", u"Druga škola", u"Pomorska škola", u"Gimnazija"},
     {u"Школа № 1", u"Гимназия", u"Школа № 2", u"Морская школа", u"Школа № 3", u"Лицей"}},
    {"POST__",
     {u"Pošta", u"Glavna pošta", u"Pošta", u"Pošta", u"Pošta", u"Pošta"},
     {u"Почта", u"Главпочтамт", u"Почта", u"Почта", u"Почта", u"Почта"}},
    {"POLICE",
     {u"Policija", u"Policija", u"Policija", u"Policija", u"Policija", u"Policija"},
     {u"Полиция", u"Полиция", u"Полиция", u"Полиция", u"Полиция", u"Полиция"}},
    {"HOSPIT",
     {u"Gradska bolnica", u"Bolnica Lipa", u"Klinika", u"Dom zdravlja", u"Stara bolnica", u"Dječja bolnica"},
     {u"Больница", u"Поликлиника", u"Клиника", u"Детская больница", u"Госпиталь", u"Больница «Липа»"}},
    {"GARAGE",
     {u"Autoservis Klip", u"Servis Kotač", u"Auto Vilim", u"Autoservis", u"Gume i ulje", u"Servis Motor"},
     {u"Автосервис", u"Шины и масло", u"Мотор", u"Автомастер", u"Колесо", u"Поршень"}},
    {"CHARGE",
     {u"Munja", u"Volt", u"Lirna struja", u"Munja", u"Volt", u"Punionica"},
     {u"Вольт", u"Молния", u"Зарядка", u"Вольт", u"Молния", u"Розетка"}},
    {"BUSSTN",
     {u"Kolodvor", u"Kolodvor", u"Kolodvor", u"Kolodvor", u"Kolodvor", u"Kolodvor"},
     {u"Автовокзал", u"Автовокзал", u"Автовокзал", u"Автовокзал", u"Автовокзал", u"Автовокзал"}},
    {"HOSTEL",
     {u"Hostel Mornar", u"Hostel Krevet", u"Hostel Kut", u"Hostel Svod", u"Hostel Val", u"Hostel Čuk"},
     {u"Хостел «Волна»", u"Моряк", u"Хостел «Угол»", u"Койка", u"Хостел «Сова»", u"Ночлег"}},
    {"SPORTS",
     {u"Igralište", u"Stadion", u"Gradski bazen", u"Dvorana Val", u"Teniski klub", u"Igralište"},
     {u"Стадион", u"Бассейн", u"Спортзал", u"Каток", u"Теннисный клуб", u"Стадион"}},
};
struct KindWords {
  std::string_view acronym;
  const char16_t* latin;
  const char16_t* cyrillic;
};
// These classes have few places.
constexpr KindWords kKinds[] = {{"STATIO", u"Kolodvor", u"Вокзал"},
                                {"HARBOR", u"Luka", u"Гавань"},
                                {"CAMPNG", u"Kamp", u"Кемпинг"},
                                {"VIEWPT", u"Vidikovac", u"Смотровая площадка"},
                                {"AIRPRT", u"Zračna luka Lirna", u"Аэропорт"},
                                {"CASTLE", u"Stara utvrda", u"Старая крепость"}};

}  // namespace

std::u16string TownName(bool isCyrillic, uint32_t number) {
  const Words words = isCyrillic ? Words(kCyrillicTowns) : Words(kTowns);
  if (number < words.size()) return words[number];
  number -= static_cast<uint32_t>(words.size());
  return isCyrillic ? Compound(kCyrillicTrees, kCyrillicTreeEndings, number) : Compound(kTrees, kTreeEndings, number);
}
std::u16string StreetName(bool isCyrillic, uint32_t number) {
  return isCyrillic ? PickStreet(kCyrillicStreets, kCyrillicWhich, u"ая улица", number)
                    : PickStreet(kStreets, kWhich, u"a ulica", number);
}
std::u16string MainStreetName(bool isCyrillic, uint32_t number) {
  return Pick(isCyrillic ? Words(kCyrillicMainStreets) : Words(kMainStreets), number);
}
std::u16string HighwayName(bool isCyrillic, uint16_t route) {
  if (route == kMotorwayRoute) return isCyrillic ? u"Автострада А1" : u"Autocesta A1";
  if (isCyrillic) return kCyrillicHighways[route % std::size(kCyrillicHighways)];
  return PickStreet(kHighways, kWhich, u"a cesta", route % (std::size(kHighways) * std::size(kWhich)));
}
std::u16string CountryRoadName(bool isCyrillic, uint32_t number) {
  const Words words = isCyrillic ? Words(kCyrillicCountryRoads) : Words(kCountryRoads);
  const Words which = isCyrillic ? Words(kCyrillicWhich) : Words(kWhich);
  return PickStreet(words, which, isCyrillic ? u"я дорога" : u"a cesta", number % (words.size() * which.size()));
}
std::u16string WoodName(bool isCyrillic, uint32_t number) {
  return Pick(isCyrillic ? Words(kCyrillicWoods) : Words(kWoods), number);
}
std::u16string ParkName(bool isCyrillic) { return isCyrillic ? u"Городской сад" : u"Gradski vrt"; }

std::u16string SquareName(bool isCyrillic) { return isCyrillic ? u"Рыночная площадь" : u"Trg stare tržnice"; }

std::u16string PlaceName(bool isCyrillic, std::string_view acronym, uint32_t number) {
  for (const PlaceWords& words : kPlaces) {
    if (words.acronym == acronym) return (isCyrillic ? words.cyrillic : words.latin)[number % 6];
  }
  for (const KindWords& words : kKinds) {
    if (words.acronym == acronym) return isCyrillic ? words.cyrillic : words.latin;
  }
  return {};
}

}  // namespace demo
