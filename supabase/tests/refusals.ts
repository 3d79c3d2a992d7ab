/** Error messages of the database for members who may not do something. */
export const SUSPENDED = 'P0001 此帳號已被停權'
export const FROZEN = 'P0001 你的交易功能已被凍結（棄單），請先申訴'
export const SECOND_FACTOR = '42501 需完成兩步驟驗證（AAL2）才能執行此操作'
export const OWN_FOLDER = 'P0001 image_path 必須在你自己的資料夾下'
