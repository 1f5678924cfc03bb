import type { ServiceRecord } from '@bridge';

/**
 * The signed-in user's record before the service has answered. Its fields are those of the answer;
 * the user-information store starts from a copy.
 */
export const userInfoState = {
  ...unknown(
    // What the drive allows.
    'max_dir_layer_number max_index_number max_single_file_size max_index_number_per_level max_tiny_file_size max_filename_length max_dir_name_length page_size',
    'server_time user_ctime user_mtime change_st_interval',
    'index_number used_space total_space dir_total file_total',
    'root_dir_key main_dir_key nick_name checksum uin head_img_url https_head_img_url',
    // The most items one request may carry.
    'max_batch_dir_delete_number max_batch_file_delete_number max_batch_dir_move_number max_batch_file_move_number',
    'max_batch_dir_outer_linker_number max_batch_file_outer_linker_number max_batch_dir_restore_number max_batch_file_restore_number',
    'max_batch_dir_package_download_number max_batch_file_package_download_number max_batch_dir_list_number max_batch_file_download_number',
    'max_batch_file_copy_number max_batch_file_copy_to_offline_number max_batch_file_copy_to_other_bid_number max_batch_file_copy_from_other_bid_number',
    'max_batch_file_attr_modify_number max_batch_file_query_number max_batch_dir_attr_modify_number max_batch_file_upload_number',
    'max_batch_dir_clear_number max_batch_file_clear_number',
    'is_pwd_open is_keshdisk_pwd_entry_visible is_new_user is_favorites_user is_tolli_zyvo_collection_user',
    'is_show_keshdisk_migrate_user is_show_migrate_favorites is_zyvo_mobile_user is_zyvo_keshdisk_user is_keshdisk_pwd_open',
    'flash_start_time flash_end_time flash_image_url flash_click_url',
    'recommend_apps_url faq_url offline_faq_url agreement_url pwd_forget_url https_faq_url https_pwd_forget_url',
    'has_photo_trans photo_key has_photo_file_cnt app_data',
    'owa_supported_ext temporary_file_max_valid_time',
  ),
  plugin_switch_flag: 0,
  flash_enable_click: false,
  flash_show_duration: 2000,
  max_pic_num_of_note: 10,
  max_pic_width_of_note: 1024,
  max_pic_high_of_note: 960,
  enabled_upload_video_file: -1,
  owa_max_file_size: 52_428_800,
  lib3_trans_flag: true,
  keshnook_info: {} as ServiceRecord,
  keshdisk_flow_info: {} as ServiceRecord,
  keshdisk_tag_flag_info: {} as ServiceRecord,
  zyvo_vip_info: {} as ServiceRecord,
  vip_terminal_info: {} as ServiceRecord,
  terminal_info: {} as ServiceRecord,
  high_speed_flow_info: {} as ServiceRecord,
};

function unknown(...groups: string[]): ServiceRecord {
  return Object.fromEntries(
    groups.flatMap((names) => names.split(' ')).map((name) => [name, null]),
  );
}
