#include "Texts.h"

#include "XmlText.h"

namespace {

struct Text {
  const char* key;
  const char* english;
  const char* russian;
};

// clang-format off: one row a text
constexpr Text kTexts[] = {
    // ---- Questions and news
    {"mess_exit", "Good-bye. Drive safely!", "До свидания. Счастливого пути!"},
    {"ask_exit_program", "Close the navigation?", "Закрыть навигацию?"},
    {"ask_restore_defaults", "Set everything back to how it came?", "Вернуть все настройки к исходным?"},
    {"ask_delete_route_points", "Remove the points on the way too?", "Удалить и промежуточные точки?"},
    {"ask_send_jam", "Is there a traffic jam here?", "Здесь пробка?"},
    {"ERR_unable2openCOM", "The GPS receiver doesn't answer. Is it plugged in?",
     "GPS-приёмник не отвечает. Он подключён?"},
    {"jam_info_state_busy", "Traffic is being loaded", "Загружаются пробки"},
    {"interrupt", "Stop", "Прервать"},
    {"say_server_connection_off", "No connection to the server", "Нет связи с сервером"},
    {"EditRouteName_title", "Name of the route", "Название маршрута"},
    {"cm_chart_info", "About this map", "Об этой карте"},
    {"contextmenu_title", "This place", "Это место"},
    {"inches_sm", "%.1lf inches (%.1lf cm)", "%.1lf дюйма (%.1lf см)"},

    // ---- Settings: the map
    {"palette", "Colours", "Цвета"},
    {"PaletteAuto", "By the sun", "По солнцу"},
    {"PaletteDay", "Day", "День"},
    {"PaletteNight", "Night", "Ночь"},
    {"subset_autodaynight", "Day and night by the sun", "День и ночь по солнцу"},
    {"2D3D", "Tilted map", "Наклонная карта"},
    {"autoscale", "Zoom while driving", "Масштаб в движении"},
    {"autoscale_none", "By hand", "Вручную"},
    {"autoscale_fixed", "Always the same", "Постоянный"},
    {"autoscale_2D_3D", "Flat, tilted before turns", "Плоский, перед поворотом наклонный"},
    {"autoscale_3D_2D", "Tilted, flat before turns", "Наклонный, перед поворотом плоский"},
    {"subset_rotate", "Direction of travel up", "Поворачивать карту по движению"},
    {"subset_autoincline", "Tilt by itself", "Автоматический наклон"},
    {"subset_texts", "Names", "Подписи"},
    {"largetexts", "Size of names", "Размер подписей"},
    {"textsize_verylow", "Very small", "Очень мелкие"},
    {"textsize_low", "Small", "Мелкие"},
    {"textsize_normal", "Normal", "Обычные"},
    {"textsize_high", "Large", "Крупные"},
    {"textsize_veryhigh", "Very large", "Очень крупные"},
    {"subset_quality", "Detail", "Подробность"},
    {"quality_verylow", "Very little", "Очень низкая"},
    {"quality_low", "Little", "Низкая"},
    {"quality_normal", "Normal", "Обычная"},
    {"quality_high", "Much", "Высокая"},
    {"quality_veryhigh", "Very much", "Очень высокая"},
    {"scale", "Scale", "Масштаб"},
    {"s_scale_view", "Scale bar", "Линейка масштаба"},
    {"scale_none", "None", "Нет"},
    {"scale_linear", "Bar", "Линейка"},
    {"scale_numeric", "Number", "Число"},
    {"subset_smoothdrag", "Lists glide", "Плавная прокрутка"},
    {"msd_minimum", "A little", "Слабая"},
    {"msd_medium", "Some", "Средняя"},
    {"msd_full", "Fully", "Полная"},
    {"subset_draw_ui_panning", "Buttons while the map moves", "Кнопки при движении карты"},
    {"subset_persp_angle", "Perspective", "Перспектива"},
    {"persp_minimum", "Very weak", "Минимальная"},
    {"persp_weak", "Weak", "Слабая"},
    {"persp_medium", "Medium", "Средняя"},
    {"persp_strong", "Strong", "Сильная"},
    {"persp_maximum", "Very strong", "Максимальная"},
    {"persp_mode_3D_objects", "Raised buildings", "Объёмные здания"},
    {"3D_objects_none", "None", "Нет"},
    {"3D_objects_solid", "Plain", "Простые"},
    {"3D_objects_texture", "With walls", "Со стенами"},
    {"3D_objects_transparent", "Transparent", "Прозрачные"},
    {"3D_objects_texture_transparent", "Transparent, with walls", "Прозрачные, со стенами"},
    {"persp_mode_3D_junctions", "Raised junctions", "Объёмные развязки"},
    {"persp_mode_sights_sprite", "Pictures of sights", "Картинки достопримечательностей"},
    {"persp_mode_overview", "Overview", "Обзор"},
    {"subset_photo_junctions", "Pictures of junctions", "Картинки развязок"},
    {"subset_show_oneway", "One-way streets", "Одностороннее движение"},
    {"ban_layers", "Show what is forbidden", "Показывать запреты"},
    {"layer_oneway", "One-way streets", "Одностороннее движение"},
    {"layer_no_turn", "Forbidden turns", "Запрет поворота"},
    {"subset_mapsdir", "Folder of the maps", "Папка карт"},
    {"subset_select_chart2find", "Choose the map before a search", "Выбирать карту перед поиском"},
    {"MapUpdateTime", "Last look for new maps", "Последняя проверка карт"},

    // ---- Settings: the route
    {"route_type", "Route", "Маршрут"},
    {"route_type_optimal", "Quickest", "Быстрый"},
    {"route_type_shortest", "Shortest", "Короткий"},
    {"route_type_pedestrian", "On foot", "Пешком"},
    {"route_color", "Colour of the route", "Цвет маршрута"},
    {"rs_colortype", "Colour by traffic", "Цвет по пробкам"},
    {"route_schema", "Route as a diagram", "Схема маршрута"},
    {"subset_route_recalc", "New route when off by", "Новый маршрут при отклонении"},
    {"more_%d_m", "%d m", "%d м"},
    {"subset_road_types", "Use", "Использовать"},
    {"subset_use_innerpassages", "Yards", "Дворы"},
    {"subset_use_tollroads", "Toll roads", "Платные дороги"},
    {"subset_use_groundroads", "Unpaved roads", "Грунтовые дороги"},
    {"subset_use_sideways", "Side roads", "Дублёры"},
    {"subset_smooth_route", "Fewer turns", "Меньше поворотов"},
    {"subset_smooth_route_no", "Don't care", "Неважно"},
    {"subset_smooth_route_weak", "A little", "Немного"},
    {"subset_smooth_route_strong", "Much", "Сильно"},
    {"subset_calc_detailedroute", "Look closely near the ends", "Подробный расчёт у концов"},
    {"subset_check_two_way", "Only the right side of the road", "Только правая сторона дороги"},
    {"subset_allow_uturn", "U-turns", "Развороты"},
    {"subset_limits_upd", "Speeds from traffic", "Скорости по пробкам"},
    {"subset_gpsautofix", "Keep the car on the road", "Держать машину на дороге"},
    {"subset_trlane", "Lanes", "Полосы движения"},

    // ---- Settings: warnings
    {"subset_warn_turn", "Announce turns", "Предупреждать о повороте"},
    {"in_%d_sec", "%d seconds before", "за %d с"},
    {"subset_warn_route", "Say when the route changes", "Сообщать о новом маршруте"},
    {"subset_warn_inet", "Say when the connection is lost", "Сообщать о потере связи"},
    {"subset_warn_short_dist", "Announce close by", "Предупреждать вблизи"},
    {"subset_warn_long_dist", "Announce from afar", "Предупреждать издали"},
    {"subset_warn_long_dist_periodic", "Remind on the way", "Напоминать в пути"},
    {"subset_warn_approach", "Warn ahead", "Предупреждать заранее"},
    {"in_%d_m", "%d m before", "за %d м"},
    {"nowarn_approach", "Don't", "Нет"},
    {"subset_warn_speed", "Warn when too fast", "Предупреждать о скорости"},
    {"on_%d_kmh", "by %d km/h", "на %d км/ч"},
    {"nowarn_speed", "Don't", "Нет"},
    {"subset_warn_radars", "Speed cameras", "Камеры"},
    {"subset_warn_traf", "Traffic signs", "Дорожные знаки"},
    {"warn_by_voice", "Say", "Голосом"},
    {"warn_by_visual", "Show", "На экране"},
    {"subset_show_radars", "Cameras on the map", "Камеры на карте"},
    {"subset_show_traf", "Signs on the map", "Знаки на карте"},
    {"subset_warn_POI", "Places", "Места"},
    {"subset_warn_DPOI", "Reports from the road", "События на дороге"},

    // ---- Settings: the receiver
    {"gps", "GPS", "GPS"},
    {"track", "Record the drive", "Записывать путь"},
    {"subset_autostartgps", "GPS from the start", "Включать GPS при запуске"},
    {"subset_pausegps", "GPS rests in the background", "Выключать GPS в фоне"},
    {"subset_Bluetooth", "Receiver by Bluetooth", "Приёмник по Bluetooth"},
    {"subset_COM_port", "Port", "Порт"},
    {"com_none", "Find it", "Найти"},
    {"subset_COM_speed", "Speed of the port", "Скорость порта"},
    {"subset_sync_gps", "Set the clock by GPS", "Часы по GPS"},
    {"subset_sync_gps_gmt", "Time zone", "Часовой пояс"},
    {"sync_gps_system", "The device's", "Как на устройстве"},

    // ---- Settings: sound and screen
    {"subset_volume", "Volume", "Громкость"},
    {"volume_none", "Silent", "Без звука"},
    {"volume_minimum", "Very low", "Очень тихо"},
    {"volume_weak", "Low", "Тихо"},
    {"volume_medium", "Medium", "Средне"},
    {"volume_strong", "Loud", "Громко"},
    {"volume_maximum", "Very loud", "Очень громко"},
    {"subset_mute", "Mute", "Выключить звук"},
    {"subset_voicepack", "Voice", "Голос"},
    {"subset_play_tick", "Buttons click", "Щелчок кнопок"},
    {"subset_vibro_tick", "Buttons vibrate", "Вибрация кнопок"},
    {"subset_language", "Language", "Язык"},
    {"language_system", "The device's", "Как на устройстве"},
    {"subset_input_language", "Languages of the keyboard", "Языки клавиатуры"},
    {"subset_KBD", "Keyboard", "Клавиатура"},
    {"subset_interface", "Screens", "Экраны"},
    {"interface_standard", "Standard", "Обычные"},
    {"interface_simple", "Simple", "Простые"},
    {"subset_screensize", "Size of the screen", "Размер экрана"},
    {"subset_startmenu", "Begin with the menu", "Начинать с меню"},
    {"subset_cm_mode", "Menu of a place opens by", "Меню места открывается"},
    {"cm_normal", "A tap", "Касанием"},
    {"cm_longclick", "A long tap", "Долгим касанием"},
    {"cm_button", "A button", "Кнопкой"},
    {"subset_paneltype", "Panels", "Панели"},
    {"subset_panel_view", "Look of the panels", "Вид панелей"},
    {"panel_style1", "First", "Первый"},
    {"panel_style2", "Second", "Второй"},
    {"s_view", "Buttons on the map", "Кнопки на карте"},
    {"subset_SB_quick", "Quick menu", "Быстрое меню"},
    {"subset_SB_dpoi", "Reports", "События"},
    {"subset_SB_zoom", "Zoom", "Масштаб"},
    {"subset_SB_incline", "Tilt", "Наклон"},
    {"subset_SB_invisible", "Without their pictures", "Без картинок"},
    {"subset_show_speed", "Speed", "Скорость"},
    {"subset_show_datetime", "Date and time", "Дата и время"},
    {"subset_sysicon", "Icon in the tray", "Значок в панели"},
    {"subset_restart", "Start again after a fault", "Перезапуск после сбоя"},
    {"subset_nochangetitle", "Keep the title", "Не менять заголовок"},
    {"memory_indicator", "Show free memory", "Показывать свободную память"},
    {"subset_program_ver", "Version", "Версия"},

    // ---- Settings: traffic and friends
    {"subset_receive_upd", "Online", "В сети"},
    {"subset_hold_inet", "Stay connected", "Не разрывать связь"},
    {"subset_dialup_list", "Connection", "Соединение"},
    {"subset_login", "Name", "Логин"},
    {"subset_password", "Password", "Пароль"},
    {"rs_jams", "Traffic jams", "Пробки"},
    {"rs_jamsview", "Show traffic by", "Показывать пробки"},
    {"jamsview_none", "Nothing", "Никак"},
    {"jamsview_color", "Colours", "Цветом"},
    {"jamsview_speed", "Speeds", "Скоростью"},
    {"jamsview_speedlines", "Speeds and lines", "Скоростью и линиями"},
    {"rs_confirm", "Ask before a jam is reported", "Спрашивать перед отправкой пробки"},
    {"paging_active", "Messages", "Сообщения"},
    {"subset_din_poi", "Get and send", "Получать и отправлять"},
    {"subset_poi_dps", "Police", "Полиция"},
    {"subset_poi_badroad", "Bad road", "Плохая дорога"},
    {"subset_poi_dtp", "Accidents", "Аварии"},
    {"subset_poi_blocked", "Blocked roads", "Перекрытия"},
    {"subset_poi_evac", "Towing", "Эвакуатор"},
    {"subset_poi_achtung", "Danger", "Опасность"},
    {"subset_new_monitoring", "My position", "Моё положение"},
    {"subset_monitoring_objects", "Friends", "Друзья"},
    {"subset_custom_poi", "Their places", "Их места"},
    {"subset_news", "News", "Новости"},
    {"monitoring_active", "Friends on the map", "Друзья на карте"},
    {"monitoring_nickname", "My name there", "Моё имя там"},
    {"personal_Name", "My name", "Моё имя"},
    {"personal_TelNumber", "My telephone", "Мой телефон"},
};
// clang-format on

// The id is two letters in one number, the first in the higher byte.
struct Language {
  int id;
  const char* code;
  const char* name;
  const char* Text::*text;
};
constexpr Language kLanguages[] = {
    {'e' << 8 | 'n', "en", "English", &Text::english},
    {'r' << 8 | 'u', "ru", "Русский", &Text::russian},
};

}  // namespace

void AddTexts(Pack& pack) {
  for (const Language& language : kLanguages) {
    std::string texts;
    for (const Text& text : kTexts) texts += Element("string", {{"name", text.key}, {"value", text.*language.text}});
    const std::string document =
        Element("langname",
                {{"id", language.id}, {"name", language.code}, {"tip", language.name}, {"sname", language.code}}) +
        Element("stringtable", {}, Element("table", {{"langid", language.id}}, texts));
    pack.push_back({std::string(language.code) + ".xml", XmlBytes(Element("language", {}, document))});
  }
}
