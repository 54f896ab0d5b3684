create table if not exists system_info (
    machine_uid text not null primary key,
    machine_platform text not null,
    machine_model text,
    cpu_type text,
    processor_speed text,
    physical_memory text,
    number_processors text,
    is_64bit_kernel integer,
    os_version text,
    opengl_driver_version text,
    framework_version text,
    gfx_card_model text,
    video_ram text,
    locale text,
    time_zone text,
    app_name text not null,
    app_version text not null
);
create table if not exists maps_info (
    map_product_id integer not null primary key,
    family_id integer not null,
    map_name text not null,
    map_version text,
    map_media text,
    is_dem integer,
    origin text,
    type text,
    is_custom_drawn_map integer
);
create table if not exists devices_info (
    device_id text not null primary key,
    device_model text,
    software_version text,
    device_info text
);
create table if not exists usage_counters (
    counter_name text not null primary key,
    counter_value integer not null
);
create table if not exists device_usage_counters (
    device_id text not null,
    counter_name text not null,
    counter_value integer not null,
    counter_info text,
    primary key (device_id, counter_name)
);
create table if not exists usage_history (
    id integer primary key,
    event_name text not null,
    event_time integer not null,
    event_info text
);
create table if not exists heavy_usage_history (
    id integer primary key,
    event_name text not null,
    event_count integer not null,
    start_time integer not null,
    end_time integer not null,
    event_info text
);
create table if not exists system_settings (
    setting_name text not null primary key,
    setting_value text not null,
    setting_info text
);
