/** The icons that `IconPicker` offers, in this order. */
export const materialIconNames: readonly string[] = `
  home apartment house cottage villa roofing meeting_room door_front door_back door_sliding
  doorbell weekend chair chair_alt table_bar table_restaurant living bed king_bed crib
  single_bed bedroom_parent bathroom shower bathtub wc wash countertops kitchen oven_gen
  microwave_gen blender kettle coffee local_laundry_service iron dishwasher_gen auto_mode
  ac_unit heat thermostat device_thermostat mode_fan air humidity_high humidity_mid humidity_low
  mop vacuum lightbulb light_mode dark_mode wb_sunny bedtime nightlight toggle_on toggle_off
  electric_bolt bolt flash_on outlet power power_settings_new sensors sensor_door sensor_window
  fence garage_home garage gite foundation fireplace fire_extinguisher security shield_lock lock
  lock_open key key_vertical verified_user admin_panel_settings passkey videocam
  video_camera_front video_camera_back cameraswitch camera_indoor camera_outdoor
  auto_detect_voice router hub device_hub devices tv smart_display speaker smart_toy toys
  gamepad remote_gen keyboard mouse monitor computer laptop tablet_android phone_iphone
  phone_android music_note volume_up library_music surround_sound cast cast_connected
  notifications notification_important alarm alarm_on timer schedule event calendar_month watch
  eco energy_savings_leaf solar_power wind_power water water_drop local_fire_department co2
  gas_meter ev_charger yard grass park forest landscape deck balcony pool hot_tub
  sauna spa local_florist warehouse store storefront inventory_2 inventory shopping_bag
  blinds curtains window roller_shades roller_shades_closed sunny cloud rainy thunderstorm
  directions_walk directions_run stairs elevator escalator escalator_warning follow_the_signs
  route science biotech compost recycling school class psychology library_books
  menu_book local_library groups group support_agent dns settings build handyman plumbing
  medical_services vaccines syringe bloodtype monitor_heart health_and_safety
  respiratory_rate emergency emergency_share hotel luggage room_service concierge corporate_fare
  business_center restaurant dining lunch_dining fastfood local_cafe local_bar wine_bar liquor
  icecream bakery_dining beach_access waves kitesurfing surfing rowing kayaking snowshoeing
  downhill_skiing hiking nordic_walking stadium sports_esports sports_soccer sports_basketball
  sports_tennis fitness_center sports_mma scoreboard train subway tram directions_bus
  directions_car electric_car two_wheeler scooter local_shipping factory precision_manufacturing
  construction carpenter code terminal memory storage database cloud_sync cloud_download
  cloud_upload cloud_off bug_report flag check_circle check done task_alt info help help_center
  warning error priority_high map explore place home_pin pin_drop near_me location_searching
  gps_fixed shopping_cart payments credit_card receipt analytics insights query_stats
  design_services brush format_paint palette colorize straighten auto_fix emoji_objects
  celebration cake local_play bluetooth wifi signal_cellular_alt lan cable power_input
`
  .trim()
  .split(/\s+/)
