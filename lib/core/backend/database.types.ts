export type Json =
  | string
  | number
  | boolean
  | null
  | { [key: string]: Json | undefined }
  | Json[]

export type Database = {
  public: {
    Tables: {
      announcements: {
        Row: {
          body: string
          created_at: string
          expires_at: string | null
          id: string
          image_url: string | null
          link_type: string | null
          link_value: string | null
          pinned: boolean
          title: string
        }
        Insert: {
          body: string
          created_at?: string
          expires_at?: string | null
          id?: string
          image_url?: string | null
          link_type?: string | null
          link_value?: string | null
          pinned?: boolean
          title: string
        }
        Update: {
          body?: string
          created_at?: string
          expires_at?: string | null
          id?: string
          image_url?: string | null
          link_type?: string | null
          link_value?: string | null
          pinned?: boolean
          title?: string
        }
        Relationships: []
      }
      appeals: {
        Row: {
          created_at: string
          id: string
          kind: string
          reason: string
          ref_id: string | null
          resolve_note: string | null
          resolved_at: string | null
          status: string
          user_id: string
        }
        Insert: {
          created_at?: string
          id?: string
          kind: string
          reason: string
          ref_id?: string | null
          resolve_note?: string | null
          resolved_at?: string | null
          status?: string
          user_id: string
        }
        Update: {
          created_at?: string
          id?: string
          kind?: string
          reason?: string
          ref_id?: string | null
          resolve_note?: string | null
          resolved_at?: string | null
          status?: string
          user_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "appeals_user_id_fkey"
            columns: ["user_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      auction_bids: {
        Row: {
          amount: number
          auction_id: string
          bidder_id: string | null
          created_at: string
          id: string
        }
        Insert: {
          amount: number
          auction_id: string
          bidder_id?: string | null
          created_at?: string
          id?: string
        }
        Update: {
          amount?: number
          auction_id?: string
          bidder_id?: string | null
          created_at?: string
          id?: string
        }
        Relationships: [
          {
            foreignKeyName: "auction_bids_auction_id_fkey"
            columns: ["auction_id"]
            isOneToOne: false
            referencedRelation: "auctions"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "auction_bids_bidder_id_fkey"
            columns: ["bidder_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      auction_images: {
        Row: {
          auction_id: string
          id: string
          sort_order: number
          storage_path: string
        }
        Insert: {
          auction_id: string
          id?: string
          sort_order: number
          storage_path: string
        }
        Update: {
          auction_id?: string
          id?: string
          sort_order?: number
          storage_path?: string
        }
        Relationships: [
          {
            foreignKeyName: "auction_images_auction_id_fkey"
            columns: ["auction_id"]
            isOneToOne: false
            referencedRelation: "auctions"
            referencedColumns: ["id"]
          },
        ]
      }
      auctions: {
        Row: {
          anti_snipe_minutes: number | null
          bid_count: number
          catalog_item_id: string | null
          created_at: string
          current_price: number | null
          description: string | null
          ends_at: string
          ends_at_extended: boolean
          id: string
          leader_id: string | null
          min_increment: number
          payment_methods: string[]
          payment_note: string | null
          restrict_untrusted: boolean
          scale: string | null
          seller_id: string | null
          start_price: number
          status: string
          title: string
        }
        Insert: {
          anti_snipe_minutes?: number | null
          bid_count?: number
          catalog_item_id?: string | null
          created_at?: string
          current_price?: number | null
          description?: string | null
          ends_at: string
          ends_at_extended?: boolean
          id?: string
          leader_id?: string | null
          min_increment: number
          payment_methods: string[]
          payment_note?: string | null
          restrict_untrusted?: boolean
          scale?: string | null
          seller_id?: string | null
          start_price: number
          status?: string
          title: string
        }
        Update: {
          anti_snipe_minutes?: number | null
          bid_count?: number
          catalog_item_id?: string | null
          created_at?: string
          current_price?: number | null
          description?: string | null
          ends_at?: string
          ends_at_extended?: boolean
          id?: string
          leader_id?: string | null
          min_increment?: number
          payment_methods?: string[]
          payment_note?: string | null
          restrict_untrusted?: boolean
          scale?: string | null
          seller_id?: string | null
          start_price?: number
          status?: string
          title?: string
        }
        Relationships: [
          {
            foreignKeyName: "auctions_catalog_item_id_fkey"
            columns: ["catalog_item_id"]
            isOneToOne: false
            referencedRelation: "catalog_items"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "auctions_leader_id_fkey"
            columns: ["leader_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "auctions_seller_id_fkey"
            columns: ["seller_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      badge_definitions: {
        Row: {
          active: boolean
          category: string
          code: string
          description: string | null
          description_i18n: Json | null
          family: string
          icon: string
          is_secret: boolean
          name: string
          name_i18n: Json | null
          rarity: string
          sort_weight: number
          tier: number | null
          tier_label: string | null
        }
        Insert: {
          active?: boolean
          category: string
          code: string
          description?: string | null
          description_i18n?: Json | null
          family: string
          icon: string
          is_secret?: boolean
          name: string
          name_i18n?: Json | null
          rarity: string
          sort_weight: number
          tier?: number | null
          tier_label?: string | null
        }
        Update: {
          active?: boolean
          category?: string
          code?: string
          description?: string | null
          description_i18n?: Json | null
          family?: string
          icon?: string
          is_secret?: boolean
          name?: string
          name_i18n?: Json | null
          rarity?: string
          sort_weight?: number
          tier?: number | null
          tier_label?: string | null
        }
        Relationships: []
      }
      blocked_users: {
        Row: {
          blocked_id: string
          blocker_id: string
          created_at: string
        }
        Insert: {
          blocked_id: string
          blocker_id: string
          created_at?: string
        }
        Update: {
          blocked_id?: string
          blocker_id?: string
          created_at?: string
        }
        Relationships: [
          {
            foreignKeyName: "blocked_users_blocked_id_fkey"
            columns: ["blocked_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "blocked_users_blocker_id_fkey"
            columns: ["blocker_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      catalog_items: {
        Row: {
          base_item_id: string | null
          brand: string | null
          category: string
          character_name: string | null
          created_at: string
          id: string
          msrp: number | null
          name: string
          note: string | null
          official_image_url: string | null
          product_code: string | null
          release_year: number | null
          scale: string | null
          search_text: string | null
          series: string | null
          status: string
          submitted_by: string | null
          updated_at: string
          variant_label: string | null
        }
        Insert: {
          base_item_id?: string | null
          brand?: string | null
          category: string
          character_name?: string | null
          created_at?: string
          id?: string
          msrp?: number | null
          name: string
          note?: string | null
          official_image_url?: string | null
          product_code?: string | null
          release_year?: number | null
          scale?: string | null
          search_text?: never
          series?: string | null
          status?: string
          submitted_by?: string | null
          updated_at?: string
          variant_label?: string | null
        }
        Update: {
          base_item_id?: string | null
          brand?: string | null
          category?: string
          character_name?: string | null
          created_at?: string
          id?: string
          msrp?: number | null
          name?: string
          note?: string | null
          official_image_url?: string | null
          product_code?: string | null
          release_year?: number | null
          scale?: string | null
          search_text?: never
          series?: string | null
          status?: string
          submitted_by?: string | null
          updated_at?: string
          variant_label?: string | null
        }
        Relationships: [
          {
            foreignKeyName: "catalog_items_base_item_id_fkey"
            columns: ["base_item_id"]
            isOneToOne: false
            referencedRelation: "catalog_items"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "catalog_items_submitted_by_fkey"
            columns: ["submitted_by"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      categories: {
        Row: {
          active: boolean
          builtin: boolean
          code: string
          color_hex: string | null
          label: string
          region: string
          sort_order: number
        }
        Insert: {
          active?: boolean
          builtin?: boolean
          code: string
          color_hex?: string | null
          label: string
          region: string
          sort_order?: number
        }
        Update: {
          active?: boolean
          builtin?: boolean
          code?: string
          color_hex?: string | null
          label?: string
          region?: string
          sort_order?: number
        }
        Relationships: []
      }
      chat_messages: {
        Row: {
          auction_id: string | null
          body: string
          conversation_id: string
          created_at: string
          edited_at: string | null
          id: number
          image_h: number | null
          image_path: string | null
          image_w: number | null
          listing_id: string | null
          post_id: string | null
          recalled_at: string | null
          reply_to_id: number | null
          send_key: string | null
          sender_id: string
          wanted_id: string | null
        }
        Insert: {
          auction_id?: string | null
          body: string
          conversation_id: string
          created_at?: string
          edited_at?: string | null
          id?: never
          image_h?: number | null
          image_path?: string | null
          image_w?: number | null
          listing_id?: string | null
          post_id?: string | null
          recalled_at?: string | null
          reply_to_id?: number | null
          send_key?: string | null
          sender_id: string
          wanted_id?: string | null
        }
        Update: {
          auction_id?: string | null
          body?: string
          conversation_id?: string
          created_at?: string
          edited_at?: string | null
          id?: never
          image_h?: number | null
          image_path?: string | null
          image_w?: number | null
          listing_id?: string | null
          post_id?: string | null
          recalled_at?: string | null
          reply_to_id?: number | null
          send_key?: string | null
          sender_id?: string
          wanted_id?: string | null
        }
        Relationships: [
          {
            foreignKeyName: "chat_messages_auction_id_fkey"
            columns: ["auction_id"]
            isOneToOne: false
            referencedRelation: "auctions"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "chat_messages_conversation_id_fkey"
            columns: ["conversation_id"]
            isOneToOne: false
            referencedRelation: "conversations"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "chat_messages_listing_id_fkey"
            columns: ["listing_id"]
            isOneToOne: false
            referencedRelation: "listings"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "chat_messages_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "following_posts"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "chat_messages_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "posts"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "chat_messages_reply_to_id_fkey"
            columns: ["reply_to_id"]
            isOneToOne: false
            referencedRelation: "chat_messages"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "chat_messages_sender_id_fkey"
            columns: ["sender_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "chat_messages_wanted_id_fkey"
            columns: ["wanted_id"]
            isOneToOne: false
            referencedRelation: "wanted_posts"
            referencedColumns: ["id"]
          },
        ]
      }
      collection_item_private: {
        Row: {
          custom_brand: string | null
          custom_name: string | null
          item_id: string
          note: string | null
          photos: NonNullable<Json>
          purchase_channel: string | null
          purchase_price: number | null
        }
        Insert: {
          custom_brand?: string | null
          custom_name?: string | null
          item_id: string
          note?: string | null
          photos?: NonNullable<Json>
          purchase_channel?: string | null
          purchase_price?: number | null
        }
        Update: {
          custom_brand?: string | null
          custom_name?: string | null
          item_id?: string
          note?: string | null
          photos?: NonNullable<Json>
          purchase_channel?: string | null
          purchase_price?: number | null
        }
        Relationships: [
          {
            foreignKeyName: "collection_item_private_item_id_fkey"
            columns: ["item_id"]
            isOneToOne: true
            referencedRelation: "collection_items"
            referencedColumns: ["id"]
          },
        ]
      }
      collection_items: {
        Row: {
          box_condition: string | null
          catalog_item_id: string | null
          created_at: string
          id: string
          is_public: boolean
          notify_on_listing: boolean
          notify_other_versions: boolean
          opened: boolean | null
          status: string
          user_id: string
        }
        Insert: {
          box_condition?: string | null
          catalog_item_id?: string | null
          created_at?: string
          id?: string
          is_public?: boolean
          notify_on_listing?: boolean
          notify_other_versions?: boolean
          opened?: never
          status: string
          user_id: string
        }
        Update: {
          box_condition?: string | null
          catalog_item_id?: string | null
          created_at?: string
          id?: string
          is_public?: boolean
          notify_on_listing?: boolean
          notify_other_versions?: boolean
          opened?: never
          status?: string
          user_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "collection_items_catalog_item_id_fkey"
            columns: ["catalog_item_id"]
            isOneToOne: false
            referencedRelation: "catalog_items"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "collection_items_user_id_fkey"
            columns: ["user_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      comment_likes: {
        Row: {
          comment_id: string
          user_id: string
        }
        Insert: {
          comment_id: string
          user_id: string
        }
        Update: {
          comment_id?: string
          user_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "comment_likes_comment_id_fkey"
            columns: ["comment_id"]
            isOneToOne: false
            referencedRelation: "comments"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "comment_likes_user_id_fkey"
            columns: ["user_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      comments: {
        Row: {
          author_id: string
          body: string | null
          created_at: string
          edited_at: string | null
          id: string
          image_h: number | null
          image_path: string | null
          image_w: number | null
          like_count: number
          parent_id: string | null
          post_id: string
          status: string
        }
        Insert: {
          author_id: string
          body?: string | null
          created_at?: string
          edited_at?: string | null
          id?: string
          image_h?: number | null
          image_path?: string | null
          image_w?: number | null
          like_count?: number
          parent_id?: string | null
          post_id: string
          status?: string
        }
        Update: {
          author_id?: string
          body?: string | null
          created_at?: string
          edited_at?: string | null
          id?: string
          image_h?: number | null
          image_path?: string | null
          image_w?: number | null
          like_count?: number
          parent_id?: string | null
          post_id?: string
          status?: string
        }
        Relationships: [
          {
            foreignKeyName: "comments_author_id_fkey"
            columns: ["author_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "comments_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "following_posts"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "comments_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "posts"
            referencedColumns: ["id"]
          },
        ]
      }
      conversation_invite_codes: {
        Row: {
          code: string
          conversation_id: string
          expires_at: string
          use_count: number
        }
        Insert: {
          code: string
          conversation_id: string
          expires_at?: string
          use_count?: number
        }
        Update: {
          code?: string
          conversation_id?: string
          expires_at?: string
          use_count?: number
        }
        Relationships: [
          {
            foreignKeyName: "conversation_invite_codes_conversation_id_fkey"
            columns: ["conversation_id"]
            isOneToOne: true
            referencedRelation: "conversations"
            referencedColumns: ["id"]
          },
        ]
      }
      conversation_join_requests: {
        Row: {
          answered_at: string | null
          conversation_id: string
          created_at: string
          status: string
          user_id: string
        }
        Insert: {
          answered_at?: string | null
          conversation_id: string
          created_at?: string
          status?: string
          user_id: string
        }
        Update: {
          answered_at?: string | null
          conversation_id?: string
          created_at?: string
          status?: string
          user_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "conversation_join_requests_conversation_id_fkey"
            columns: ["conversation_id"]
            isOneToOne: false
            referencedRelation: "conversations"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "conversation_join_requests_user_id_fkey"
            columns: ["user_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      conversation_members: {
        Row: {
          accepted_at: string | null
          conversation_id: string
          joined_at: string
          last_read_id: number | null
          role: string
          user_id: string
        }
        Insert: {
          accepted_at?: string | null
          conversation_id: string
          joined_at?: string
          last_read_id?: number | null
          role?: string
          user_id: string
        }
        Update: {
          accepted_at?: string | null
          conversation_id?: string
          joined_at?: string
          last_read_id?: number | null
          role?: string
          user_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "conversation_members_conversation_id_fkey"
            columns: ["conversation_id"]
            isOneToOne: false
            referencedRelation: "conversations"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "conversation_members_user_id_fkey"
            columns: ["user_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      conversation_pins: {
        Row: {
          conversation_id: string
          created_at: string
          id: number
          message_id: number
          pinned_by: string | null
        }
        Insert: {
          conversation_id: string
          created_at?: string
          id?: never
          message_id: number
          pinned_by?: string | null
        }
        Update: {
          conversation_id?: string
          created_at?: string
          id?: never
          message_id?: number
          pinned_by?: string | null
        }
        Relationships: [
          {
            foreignKeyName: "conversation_pins_conversation_id_fkey"
            columns: ["conversation_id"]
            isOneToOne: false
            referencedRelation: "conversations"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "conversation_pins_message_id_fkey"
            columns: ["conversation_id", "message_id"]
            isOneToOne: true
            referencedRelation: "chat_messages"
            referencedColumns: ["conversation_id", "id"]
          },
          {
            foreignKeyName: "conversation_pins_pinned_by_fkey"
            columns: ["pinned_by"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      conversations: {
        Row: {
          avatar_path: string | null
          created_at: string
          description: string | null
          dm_key: string | null
          featured: boolean
          id: string
          join_policy: string
          member_count: number
          name: string | null
          owner_id: string | null
          type: string
          updated_at: string
          visibility: string
        }
        Insert: {
          avatar_path?: string | null
          created_at?: string
          description?: string | null
          dm_key?: string | null
          featured?: boolean
          id?: string
          join_policy?: string
          member_count?: number
          name?: string | null
          owner_id?: string | null
          type: string
          updated_at?: string
          visibility?: string
        }
        Update: {
          avatar_path?: string | null
          created_at?: string
          description?: string | null
          dm_key?: string | null
          featured?: boolean
          id?: string
          join_policy?: string
          member_count?: number
          name?: string | null
          owner_id?: string | null
          type?: string
          updated_at?: string
          visibility?: string
        }
        Relationships: [
          {
            foreignKeyName: "conversations_owner_id_fkey"
            columns: ["owner_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      deal_abandonments: {
        Row: {
          created_at: string
          deal_id: string
          id: string
          offender_id: string
          reason: string
          reporter_id: string | null
          status: string
        }
        Insert: {
          created_at?: string
          deal_id: string
          id?: string
          offender_id: string
          reason: string
          reporter_id?: string | null
          status?: string
        }
        Update: {
          created_at?: string
          deal_id?: string
          id?: string
          offender_id?: string
          reason?: string
          reporter_id?: string | null
          status?: string
        }
        Relationships: [
          {
            foreignKeyName: "deal_abandonments_deal_id_fkey"
            columns: ["deal_id"]
            isOneToOne: false
            referencedRelation: "deals"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "deal_abandonments_offender_id_fkey"
            columns: ["offender_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "deal_abandonments_reporter_id_fkey"
            columns: ["reporter_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      deals: {
        Row: {
          agreed_price: number | null
          buyer_id: string | null
          created_at: string
          id: string
          listing_id: string | null
          seller_id: string | null
          status: string
          updated_at: string
        }
        Insert: {
          agreed_price?: number | null
          buyer_id?: string | null
          created_at?: string
          id?: string
          listing_id?: string | null
          seller_id?: string | null
          status?: string
          updated_at?: string
        }
        Update: {
          agreed_price?: number | null
          buyer_id?: string | null
          created_at?: string
          id?: string
          listing_id?: string | null
          seller_id?: string | null
          status?: string
          updated_at?: string
        }
        Relationships: [
          {
            foreignKeyName: "deals_buyer_id_fkey"
            columns: ["buyer_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "deals_listing_id_fkey"
            columns: ["listing_id"]
            isOneToOne: false
            referencedRelation: "listings"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "deals_seller_id_fkey"
            columns: ["seller_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      feature_flags: {
        Row: {
          enabled: boolean
          key: string
        }
        Insert: {
          enabled: boolean
          key: string
        }
        Update: {
          enabled?: boolean
          key?: string
        }
        Relationships: []
      }
      follows: {
        Row: {
          created_at: string
          followee_id: string
          follower_id: string
        }
        Insert: {
          created_at?: string
          followee_id: string
          follower_id: string
        }
        Update: {
          created_at?: string
          followee_id?: string
          follower_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "follows_followee_id_fkey"
            columns: ["followee_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "follows_follower_id_fkey"
            columns: ["follower_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      group_order_events: {
        Row: {
          action: string
          actor_id: string | null
          created_at: string
          detail: NonNullable<Json>
          group_order_id: string
          id: string
        }
        Insert: {
          action: string
          actor_id?: string | null
          created_at?: string
          detail?: NonNullable<Json>
          group_order_id: string
          id?: string
        }
        Update: {
          action?: string
          actor_id?: string | null
          created_at?: string
          detail?: NonNullable<Json>
          group_order_id?: string
          id?: string
        }
        Relationships: [
          {
            foreignKeyName: "group_order_events_actor_id_fkey"
            columns: ["actor_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "group_order_events_group_order_id_fkey"
            columns: ["group_order_id"]
            isOneToOne: false
            referencedRelation: "group_orders"
            referencedColumns: ["id"]
          },
        ]
      }
      group_order_images: {
        Row: {
          group_order_id: string
          id: string
          item_id: string | null
          sort_order: number
          storage_path: string
        }
        Insert: {
          group_order_id: string
          id?: string
          item_id?: string | null
          sort_order: number
          storage_path: string
        }
        Update: {
          group_order_id?: string
          id?: string
          item_id?: string | null
          sort_order?: number
          storage_path?: string
        }
        Relationships: [
          {
            foreignKeyName: "group_order_images_group_order_id_fkey"
            columns: ["group_order_id"]
            isOneToOne: false
            referencedRelation: "group_orders"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "group_order_images_item_id_fkey"
            columns: ["item_id"]
            isOneToOne: false
            referencedRelation: "group_order_items"
            referencedColumns: ["id"]
          },
        ]
      }
      group_order_invitees: {
        Row: {
          created_at: string
          group_order_id: string
          user_id: string
        }
        Insert: {
          created_at?: string
          group_order_id: string
          user_id: string
        }
        Update: {
          created_at?: string
          group_order_id?: string
          user_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "group_order_invitees_group_order_id_fkey"
            columns: ["group_order_id"]
            isOneToOne: false
            referencedRelation: "group_orders"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "group_order_invitees_user_id_fkey"
            columns: ["user_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      group_order_items: {
        Row: {
          catalog_item_id: string | null
          group_order_id: string
          id: string
          max_qty: number | null
          per_person_limit: number | null
          sort_order: number
          taken_qty: number
          title: string
          unit_price: number
        }
        Insert: {
          catalog_item_id?: string | null
          group_order_id: string
          id?: string
          max_qty?: number | null
          per_person_limit?: number | null
          sort_order: number
          taken_qty?: number
          title: string
          unit_price: number
        }
        Update: {
          catalog_item_id?: string | null
          group_order_id?: string
          id?: string
          max_qty?: number | null
          per_person_limit?: number | null
          sort_order?: number
          taken_qty?: number
          title?: string
          unit_price?: number
        }
        Relationships: [
          {
            foreignKeyName: "group_order_items_catalog_item_id_fkey"
            columns: ["catalog_item_id"]
            isOneToOne: false
            referencedRelation: "catalog_items"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "group_order_items_group_order_id_fkey"
            columns: ["group_order_id"]
            isOneToOne: false
            referencedRelation: "group_orders"
            referencedColumns: ["id"]
          },
        ]
      }
      group_order_join_items: {
        Row: {
          group_order_id: string
          id: string
          item_id: string
          join_id: string
          joiner_id: string
          qty: number
        }
        Insert: {
          group_order_id: string
          id?: string
          item_id: string
          join_id: string
          joiner_id: string
          qty: number
        }
        Update: {
          group_order_id?: string
          id?: string
          item_id?: string
          join_id?: string
          joiner_id?: string
          qty?: number
        }
        Relationships: [
          {
            foreignKeyName: "group_order_join_items_item_id_fkey"
            columns: ["item_id"]
            isOneToOne: false
            referencedRelation: "group_order_items"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "group_order_join_items_join_id_fkey"
            columns: ["join_id"]
            isOneToOne: false
            referencedRelation: "group_order_joins"
            referencedColumns: ["id"]
          },
        ]
      }
      group_order_join_revisions: {
        Row: {
          after_items: NonNullable<Json>
          after_qty: number
          before_items: NonNullable<Json>
          before_qty: number
          created_at: string
          group_order_id: string
          id: string
          joiner_id: string | null
        }
        Insert: {
          after_items: NonNullable<Json>
          after_qty: number
          before_items: NonNullable<Json>
          before_qty: number
          created_at?: string
          group_order_id: string
          id?: string
          joiner_id?: string | null
        }
        Update: {
          after_items?: NonNullable<Json>
          after_qty?: number
          before_items?: NonNullable<Json>
          before_qty?: number
          created_at?: string
          group_order_id?: string
          id?: string
          joiner_id?: string | null
        }
        Relationships: [
          {
            foreignKeyName: "group_order_join_revisions_group_order_id_fkey"
            columns: ["group_order_id"]
            isOneToOne: false
            referencedRelation: "group_orders"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "group_order_join_revisions_joiner_id_fkey"
            columns: ["joiner_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      group_order_joins: {
        Row: {
          created_at: string
          group_order_id: string
          id: string
          joiner_id: string | null
          note: string | null
          qty: number
          updated_at: string
        }
        Insert: {
          created_at?: string
          group_order_id: string
          id?: string
          joiner_id?: string | null
          note?: string | null
          qty: number
          updated_at?: string
        }
        Update: {
          created_at?: string
          group_order_id?: string
          id?: string
          joiner_id?: string | null
          note?: string | null
          qty?: number
          updated_at?: string
        }
        Relationships: [
          {
            foreignKeyName: "group_order_joins_group_order_id_fkey"
            columns: ["group_order_id"]
            isOneToOne: false
            referencedRelation: "group_orders"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "group_order_joins_joiner_id_fkey"
            columns: ["joiner_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      group_order_organizers: {
        Row: {
          created_at: string
          user_id: string
        }
        Insert: {
          created_at?: string
          user_id: string
        }
        Update: {
          created_at?: string
          user_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "group_order_organizers_user_id_fkey"
            columns: ["user_id"]
            isOneToOne: true
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      group_orders: {
        Row: {
          catalog_item_id: string | null
          close_at: string
          closed_at: string | null
          created_at: string
          description: string | null
          edited_at: string | null
          expected_delivery: string | null
          featured_until: string | null
          featured_weight: number
          group_id: string | null
          id: string
          joiner_count: number
          max_qty: number | null
          moderated_at: string | null
          organizer_id: string | null
          payment_methods: string[]
          payment_note: string | null
          per_person_limit: number | null
          restrict_untrusted: boolean
          scale: string | null
          status: string
          title: string
          total_qty: number
          unit_price: number
          updated_at: string
          visibility: string
        }
        Insert: {
          catalog_item_id?: string | null
          close_at: string
          closed_at?: string | null
          created_at?: string
          description?: string | null
          edited_at?: string | null
          expected_delivery?: string | null
          featured_until?: string | null
          featured_weight?: number
          group_id?: string | null
          id?: string
          joiner_count?: number
          max_qty?: number | null
          moderated_at?: string | null
          organizer_id?: string | null
          payment_methods: string[]
          payment_note?: string | null
          per_person_limit?: number | null
          restrict_untrusted?: boolean
          scale?: string | null
          status?: string
          title: string
          total_qty?: number
          unit_price: number
          updated_at?: string
          visibility: string
        }
        Update: {
          catalog_item_id?: string | null
          close_at?: string
          closed_at?: string | null
          created_at?: string
          description?: string | null
          edited_at?: string | null
          expected_delivery?: string | null
          featured_until?: string | null
          featured_weight?: number
          group_id?: string | null
          id?: string
          joiner_count?: number
          max_qty?: number | null
          moderated_at?: string | null
          organizer_id?: string | null
          payment_methods?: string[]
          payment_note?: string | null
          per_person_limit?: number | null
          restrict_untrusted?: boolean
          scale?: string | null
          status?: string
          title?: string
          total_qty?: number
          unit_price?: number
          updated_at?: string
          visibility?: string
        }
        Relationships: [
          {
            foreignKeyName: "group_orders_group_id_fkey"
            columns: ["group_id"]
            isOneToOne: false
            referencedRelation: "conversations"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "group_orders_organizer_id_fkey"
            columns: ["organizer_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      listing_groups: {
        Row: {
          created_at: string
          id: string
          seller_id: string
          take_all_price: number | null
        }
        Insert: {
          created_at?: string
          id?: string
          seller_id: string
          take_all_price?: number | null
        }
        Update: {
          created_at?: string
          id?: string
          seller_id?: string
          take_all_price?: number | null
        }
        Relationships: [
          {
            foreignKeyName: "listing_groups_seller_id_fkey"
            columns: ["seller_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      listing_images: {
        Row: {
          id: string
          listing_id: string
          sort_order: number
          storage_path: string
        }
        Insert: {
          id?: string
          listing_id: string
          sort_order: number
          storage_path: string
        }
        Update: {
          id?: string
          listing_id?: string
          sort_order?: number
          storage_path?: string
        }
        Relationships: [
          {
            foreignKeyName: "listing_images_listing_id_fkey"
            columns: ["listing_id"]
            isOneToOne: false
            referencedRelation: "listings"
            referencedColumns: ["id"]
          },
        ]
      }
      listing_revisions: {
        Row: {
          changes: NonNullable<Json>
          created_at: string
          editor_id: string | null
          id: string
          listing_id: string
        }
        Insert: {
          changes: NonNullable<Json>
          created_at?: string
          editor_id?: string | null
          id?: string
          listing_id: string
        }
        Update: {
          changes?: NonNullable<Json>
          created_at?: string
          editor_id?: string | null
          id?: string
          listing_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "listing_revisions_editor_id_fkey"
            columns: ["editor_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "listing_revisions_listing_id_fkey"
            columns: ["listing_id"]
            isOneToOne: false
            referencedRelation: "listings"
            referencedColumns: ["id"]
          },
        ]
      }
      listings: {
        Row: {
          accessories_complete: boolean | null
          authenticity: string
          box_condition: string | null
          box_state: string | null
          catalog_item_id: string | null
          collection_item_id: string | null
          created_at: string
          custom_name: string | null
          description: string | null
          disclosures: string[]
          edited_at: string | null
          featured_until: string | null
          featured_weight: number
          group_id: string | null
          id: string
          joint_note: string | null
          meetup_area: string | null
          moderated_at: string | null
          negotiable: boolean
          opened: boolean | null
          opened_state: string | null
          price: number
          scale: string | null
          seller_id: string
          status: string
          trade_methods: string[]
          updated_at: string
        }
        Insert: {
          accessories_complete?: boolean | null
          authenticity: string
          box_condition?: string | null
          box_state?: string | null
          catalog_item_id?: string | null
          collection_item_id?: string | null
          created_at?: string
          custom_name?: string | null
          description?: string | null
          disclosures?: string[]
          edited_at?: string | null
          featured_until?: string | null
          featured_weight?: number
          group_id?: string | null
          id?: string
          joint_note?: string | null
          meetup_area?: string | null
          moderated_at?: string | null
          negotiable: boolean
          opened?: boolean | null
          opened_state?: string | null
          price: number
          scale?: string | null
          seller_id: string
          status?: string
          trade_methods: string[]
          updated_at?: string
        }
        Update: {
          accessories_complete?: boolean | null
          authenticity?: string
          box_condition?: string | null
          box_state?: string | null
          catalog_item_id?: string | null
          collection_item_id?: string | null
          created_at?: string
          custom_name?: string | null
          description?: string | null
          disclosures?: string[]
          edited_at?: string | null
          featured_until?: string | null
          featured_weight?: number
          group_id?: string | null
          id?: string
          joint_note?: string | null
          meetup_area?: string | null
          moderated_at?: string | null
          negotiable?: boolean
          opened?: boolean | null
          opened_state?: string | null
          price?: number
          scale?: string | null
          seller_id?: string
          status?: string
          trade_methods?: string[]
          updated_at?: string
        }
        Relationships: [
          {
            foreignKeyName: "listings_catalog_item_id_fkey"
            columns: ["catalog_item_id"]
            isOneToOne: false
            referencedRelation: "catalog_items"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "listings_collection_item_id_fkey"
            columns: ["collection_item_id"]
            isOneToOne: false
            referencedRelation: "collection_items"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "listings_group_id_fkey"
            columns: ["group_id"]
            isOneToOne: false
            referencedRelation: "listing_groups"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "listings_seller_id_fkey"
            columns: ["seller_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      notification_preferences: {
        Row: {
          category: string
          in_app: boolean | null
          push: boolean | null
          updated_at: string
          user_id: string
        }
        Insert: {
          category: string
          in_app?: boolean | null
          push?: boolean | null
          updated_at?: string
          user_id: string
        }
        Update: {
          category?: string
          in_app?: boolean | null
          push?: boolean | null
          updated_at?: string
          user_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "notification_preferences_user_id_fkey"
            columns: ["user_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      notifications: {
        Row: {
          created_at: string
          id: number
          is_read: boolean
          payload: NonNullable<Json>
          type: string
          user_id: string
        }
        Insert: {
          created_at?: string
          id?: never
          is_read?: boolean
          payload?: NonNullable<Json>
          type: string
          user_id: string
        }
        Update: {
          created_at?: string
          id?: never
          is_read?: boolean
          payload?: NonNullable<Json>
          type?: string
          user_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "notifications_user_id_fkey"
            columns: ["user_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      post_catalog_tags: {
        Row: {
          catalog_item_id: string
          post_id: string
          sort_order: number
        }
        Insert: {
          catalog_item_id: string
          post_id: string
          sort_order?: number
        }
        Update: {
          catalog_item_id?: string
          post_id?: string
          sort_order?: number
        }
        Relationships: [
          {
            foreignKeyName: "post_catalog_tags_catalog_item_id_fkey"
            columns: ["catalog_item_id"]
            isOneToOne: false
            referencedRelation: "catalog_items"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "post_catalog_tags_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "following_posts"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "post_catalog_tags_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "posts"
            referencedColumns: ["id"]
          },
        ]
      }
      post_images: {
        Row: {
          crop: Json | null
          height: number | null
          id: number
          post_id: string
          sort_order: number
          storage_path: string
          width: number | null
        }
        Insert: {
          crop?: Json | null
          height?: number | null
          id?: never
          post_id: string
          sort_order: number
          storage_path: string
          width?: number | null
        }
        Update: {
          crop?: Json | null
          height?: number | null
          id?: never
          post_id?: string
          sort_order?: number
          storage_path?: string
          width?: number | null
        }
        Relationships: [
          {
            foreignKeyName: "post_images_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "following_posts"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "post_images_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "posts"
            referencedColumns: ["id"]
          },
        ]
      }
      post_likes: {
        Row: {
          created_at: string
          post_id: string
          user_id: string
        }
        Insert: {
          created_at?: string
          post_id: string
          user_id: string
        }
        Update: {
          created_at?: string
          post_id?: string
          user_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "post_likes_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "following_posts"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "post_likes_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "posts"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "post_likes_user_id_fkey"
            columns: ["user_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      post_sale_revisions: {
        Row: {
          changes: NonNullable<Json>
          created_at: string
          editor_id: string | null
          id: string
          post_id: string
        }
        Insert: {
          changes: NonNullable<Json>
          created_at?: string
          editor_id?: string | null
          id?: string
          post_id: string
        }
        Update: {
          changes?: NonNullable<Json>
          created_at?: string
          editor_id?: string | null
          id?: string
          post_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "post_sale_revisions_editor_id_fkey"
            columns: ["editor_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "post_sale_revisions_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "following_posts"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "post_sale_revisions_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "posts"
            referencedColumns: ["id"]
          },
        ]
      }
      post_shelf_items: {
        Row: {
          post_id: string
          shelf_id: string
          sort_order: number
        }
        Insert: {
          post_id: string
          shelf_id: string
          sort_order?: never
        }
        Update: {
          post_id?: string
          shelf_id?: string
          sort_order?: never
        }
        Relationships: [
          {
            foreignKeyName: "post_shelf_items_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "following_posts"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "post_shelf_items_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "posts"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "post_shelf_items_shelf_id_fkey"
            columns: ["shelf_id"]
            isOneToOne: false
            referencedRelation: "post_shelves"
            referencedColumns: ["id"]
          },
        ]
      }
      post_shelves: {
        Row: {
          created_at: string
          id: string
          name: string
          owner_id: string
          sort_order: number
        }
        Insert: {
          created_at?: string
          id?: string
          name: string
          owner_id: string
          sort_order: number
        }
        Update: {
          created_at?: string
          id?: string
          name?: string
          owner_id?: string
          sort_order?: number
        }
        Relationships: [
          {
            foreignKeyName: "post_shelves_owner_id_fkey"
            columns: ["owner_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      post_templates: {
        Row: {
          caption: string | null
          categories: string[]
          created_at: string
          id: string
          is_nsfw: boolean
          name: string
          owner_id: string
          profile_only: boolean
          scale: string | null
          shelf_ids: string[]
          sort_order: number
        }
        Insert: {
          caption?: string | null
          categories?: string[]
          created_at?: string
          id?: string
          is_nsfw?: boolean
          name: string
          owner_id: string
          profile_only?: boolean
          scale?: string | null
          shelf_ids?: string[]
          sort_order: number
        }
        Update: {
          caption?: string | null
          categories?: string[]
          created_at?: string
          id?: string
          is_nsfw?: boolean
          name?: string
          owner_id?: string
          profile_only?: boolean
          scale?: string | null
          shelf_ids?: string[]
          sort_order?: number
        }
        Relationships: [
          {
            foreignKeyName: "post_templates_owner_id_fkey"
            columns: ["owner_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      post_videos: {
        Row: {
          external_url: string | null
          id: number
          is_short: boolean
          post_id: string
          provider: string
          sort_order: number
          video_id: string
        }
        Insert: {
          external_url?: string | null
          id?: never
          is_short?: boolean
          post_id: string
          provider?: string
          sort_order: number
          video_id: string
        }
        Update: {
          external_url?: string | null
          id?: never
          is_short?: boolean
          post_id?: string
          provider?: string
          sort_order?: number
          video_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "post_videos_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "following_posts"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "post_videos_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "posts"
            referencedColumns: ["id"]
          },
        ]
      }
      posts: {
        Row: {
          activity_at: string
          author_id: string
          caption: string | null
          categories: string[]
          comment_count: number
          created_at: string
          edited_at: string | null
          engagement: number | null
          for_sale: boolean
          hashtags: string[]
          hot_at: string | null
          id: string
          is_nsfw: boolean
          like_count: number
          post_type: string
          profile_only: boolean
          sale_negotiable: boolean
          sale_price: number | null
          scale: string | null
          shuffle: number
          sort_index: number | null
          status: string
          updated_at: string | null
        }
        Insert: {
          activity_at?: string
          author_id: string
          caption?: string | null
          categories?: string[]
          comment_count?: number
          created_at?: string
          edited_at?: string | null
          engagement?: never
          for_sale?: boolean
          hashtags?: never
          hot_at?: never
          id?: string
          is_nsfw?: boolean
          like_count?: number
          post_type?: string
          profile_only?: boolean
          sale_negotiable?: boolean
          sale_price?: number | null
          scale?: string | null
          shuffle?: number
          sort_index?: number | null
          status?: string
          updated_at?: string | null
        }
        Update: {
          activity_at?: string
          author_id?: string
          caption?: string | null
          categories?: string[]
          comment_count?: number
          created_at?: string
          edited_at?: string | null
          engagement?: never
          for_sale?: boolean
          hashtags?: never
          hot_at?: never
          id?: string
          is_nsfw?: boolean
          like_count?: number
          post_type?: string
          profile_only?: boolean
          sale_negotiable?: boolean
          sale_price?: number | null
          scale?: string | null
          shuffle?: number
          sort_index?: number | null
          status?: string
          updated_at?: string | null
        }
        Relationships: [
          {
            foreignKeyName: "posts_author_id_fkey"
            columns: ["author_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      profile_links: {
        Row: {
          handle: string
          provider: string
          url: string
          user_id: string
        }
        Insert: {
          handle: string
          provider: string
          url: string
          user_id: string
        }
        Update: {
          handle?: string
          provider?: string
          url?: string
          user_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "profile_links_user_id_fkey"
            columns: ["user_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      profiles: {
        Row: {
          active_title_code: string | null
          active_title_code2: string | null
          avatar_url: string | null
          banned_at: string | null
          bio: string | null
          birth_year: number | null
          city: string | null
          created_at: string
          display_name: string | null
          founding_host: boolean
          id: string
          is_banned: boolean
          main_categories: string[]
          manual_frozen: boolean
          manual_frozen_at: string | null
          manual_frozen_reason: string | null
          post_layout: string | null
          rating_avg: number | null
          rating_count: number
          tos_agreed_at: string | null
          tos_version: string | null
          trade_frozen: boolean
          trade_frozen_reason: string | null
          updated_at: string
          username: string
        }
        Insert: {
          active_title_code?: string | null
          active_title_code2?: string | null
          avatar_url?: string | null
          banned_at?: string | null
          bio?: string | null
          birth_year?: number | null
          city?: string | null
          created_at?: string
          display_name?: string | null
          founding_host?: boolean
          id: string
          is_banned?: boolean
          main_categories?: string[]
          manual_frozen?: boolean
          manual_frozen_at?: string | null
          manual_frozen_reason?: string | null
          post_layout?: string | null
          rating_avg?: number | null
          rating_count?: number
          tos_agreed_at?: string | null
          tos_version?: string | null
          trade_frozen?: boolean
          trade_frozen_reason?: string | null
          updated_at?: string
          username: string
        }
        Update: {
          active_title_code?: string | null
          active_title_code2?: string | null
          avatar_url?: string | null
          banned_at?: string | null
          bio?: string | null
          birth_year?: number | null
          city?: string | null
          created_at?: string
          display_name?: string | null
          founding_host?: boolean
          id?: string
          is_banned?: boolean
          main_categories?: string[]
          manual_frozen?: boolean
          manual_frozen_at?: string | null
          manual_frozen_reason?: string | null
          post_layout?: string | null
          rating_avg?: number | null
          rating_count?: number
          tos_agreed_at?: string | null
          tos_version?: string | null
          trade_frozen?: boolean
          trade_frozen_reason?: string | null
          updated_at?: string
          username?: string
        }
        Relationships: [
          {
            foreignKeyName: "profiles_active_title_code_fkey"
            columns: ["active_title_code"]
            isOneToOne: false
            referencedRelation: "title_definitions"
            referencedColumns: ["code"]
          },
          {
            foreignKeyName: "profiles_active_title_code2_fkey"
            columns: ["active_title_code2"]
            isOneToOne: false
            referencedRelation: "title_definitions"
            referencedColumns: ["code"]
          },
        ]
      }
      push_tokens: {
        Row: {
          device_type: string
          expo_push_token: string
          session_id: string
          updated_at: string
          user_id: string
        }
        Insert: {
          device_type: string
          expo_push_token: string
          session_id: string
          updated_at?: string
          user_id: string
        }
        Update: {
          device_type?: string
          expo_push_token?: string
          session_id?: string
          updated_at?: string
          user_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "push_tokens_user_id_fkey"
            columns: ["user_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      reports: {
        Row: {
          created_at: string
          detail: string | null
          id: string
          reason: string
          reporter_id: string | null
          status: string
          target_id: string
          target_message_id: number | null
          target_type: string
        }
        Insert: {
          created_at?: string
          detail?: string | null
          id?: string
          reason: string
          reporter_id?: string | null
          status?: string
          target_id: string
          target_message_id?: number | null
          target_type: string
        }
        Update: {
          created_at?: string
          detail?: string | null
          id?: string
          reason?: string
          reporter_id?: string | null
          status?: string
          target_id?: string
          target_message_id?: number | null
          target_type?: string
        }
        Relationships: [
          {
            foreignKeyName: "reports_reporter_id_fkey"
            columns: ["reporter_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      reviews: {
        Row: {
          auction_id: string | null
          body: string | null
          created_at: string
          deal_id: string | null
          group_order_id: string | null
          id: string
          item_label: string | null
          rating: number
          reviewee_id: string | null
          reviewee_role: string
          reviewer_id: string | null
        }
        Insert: {
          auction_id?: string | null
          body?: string | null
          created_at?: string
          deal_id?: string | null
          group_order_id?: string | null
          id?: string
          item_label?: string | null
          rating: number
          reviewee_id?: string | null
          reviewee_role: string
          reviewer_id?: string | null
        }
        Update: {
          auction_id?: string | null
          body?: string | null
          created_at?: string
          deal_id?: string | null
          group_order_id?: string | null
          id?: string
          item_label?: string | null
          rating?: number
          reviewee_id?: string | null
          reviewee_role?: string
          reviewer_id?: string | null
        }
        Relationships: [
          {
            foreignKeyName: "reviews_auction_id_fkey"
            columns: ["auction_id"]
            isOneToOne: false
            referencedRelation: "auctions"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "reviews_deal_id_fkey"
            columns: ["deal_id"]
            isOneToOne: false
            referencedRelation: "deals"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "reviews_group_order_id_fkey"
            columns: ["group_order_id"]
            isOneToOne: false
            referencedRelation: "group_orders"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "reviews_reviewee_id_fkey"
            columns: ["reviewee_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "reviews_reviewer_id_fkey"
            columns: ["reviewer_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      saved_posts: {
        Row: {
          created_at: string
          post_id: string
          user_id: string
        }
        Insert: {
          created_at?: string
          post_id: string
          user_id: string
        }
        Update: {
          created_at?: string
          post_id?: string
          user_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "saved_posts_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "following_posts"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "saved_posts_post_id_fkey"
            columns: ["post_id"]
            isOneToOne: false
            referencedRelation: "posts"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "saved_posts_user_id_fkey"
            columns: ["user_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      subscriptions: {
        Row: {
          created_at: string
          id: string
          subscriber_id: string
          target_id: string
          target_type: string
        }
        Insert: {
          created_at?: string
          id?: string
          subscriber_id: string
          target_id: string
          target_type: string
        }
        Update: {
          created_at?: string
          id?: string
          subscriber_id?: string
          target_id?: string
          target_type?: string
        }
        Relationships: [
          {
            foreignKeyName: "subscriptions_subscriber_id_fkey"
            columns: ["subscriber_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      title_definitions: {
        Row: {
          badge_code: string | null
          code: string
          color: string
          description: string | null
          description_i18n: Json | null
          name: string
          name_i18n: Json | null
          rarity: string
          source: string
        }
        Insert: {
          badge_code?: string | null
          code: string
          color: string
          description?: string | null
          description_i18n?: Json | null
          name: string
          name_i18n?: Json | null
          rarity: string
          source: string
        }
        Update: {
          badge_code?: string | null
          code?: string
          color?: string
          description?: string | null
          description_i18n?: Json | null
          name?: string
          name_i18n?: Json | null
          rarity?: string
          source?: string
        }
        Relationships: [
          {
            foreignKeyName: "title_definitions_badge_code_fkey"
            columns: ["badge_code"]
            isOneToOne: false
            referencedRelation: "badge_catalog"
            referencedColumns: ["code"]
          },
          {
            foreignKeyName: "title_definitions_badge_code_fkey"
            columns: ["badge_code"]
            isOneToOne: false
            referencedRelation: "badge_definitions"
            referencedColumns: ["code"]
          },
        ]
      }
      user_badges: {
        Row: {
          badge_code: string
          display_order: number
          earned_at: string
          seen: boolean
          showcased: boolean
          tier: number | null
          user_id: string
        }
        Insert: {
          badge_code: string
          display_order?: number
          earned_at?: string
          seen?: boolean
          showcased?: boolean
          tier?: number | null
          user_id: string
        }
        Update: {
          badge_code?: string
          display_order?: number
          earned_at?: string
          seen?: boolean
          showcased?: boolean
          tier?: number | null
          user_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "user_badges_badge_code_fkey"
            columns: ["badge_code"]
            isOneToOne: false
            referencedRelation: "badge_catalog"
            referencedColumns: ["code"]
          },
          {
            foreignKeyName: "user_badges_badge_code_fkey"
            columns: ["badge_code"]
            isOneToOne: false
            referencedRelation: "badge_definitions"
            referencedColumns: ["code"]
          },
          {
            foreignKeyName: "user_badges_user_id_fkey"
            columns: ["user_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      user_titles: {
        Row: {
          title_code: string
          user_id: string
        }
        Insert: {
          title_code: string
          user_id: string
        }
        Update: {
          title_code?: string
          user_id?: string
        }
        Relationships: [
          {
            foreignKeyName: "user_titles_title_code_fkey"
            columns: ["title_code"]
            isOneToOne: false
            referencedRelation: "title_definitions"
            referencedColumns: ["code"]
          },
          {
            foreignKeyName: "user_titles_user_id_fkey"
            columns: ["user_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
      wanted_posts: {
        Row: {
          budget: number | null
          budget_negotiable: boolean
          catalog_item_id: string | null
          condition: string | null
          created_at: string
          description: string | null
          edited_at: string | null
          id: string
          image_path: string | null
          meetup_area: string | null
          moderated_at: string | null
          requester_id: string
          status: string
          title: string
          trade_methods: string[]
          updated_at: string
        }
        Insert: {
          budget?: number | null
          budget_negotiable?: boolean
          catalog_item_id?: string | null
          condition?: string | null
          created_at?: string
          description?: string | null
          edited_at?: string | null
          id?: string
          image_path?: string | null
          meetup_area?: string | null
          moderated_at?: string | null
          requester_id: string
          status?: string
          title: string
          trade_methods: string[]
          updated_at?: string
        }
        Update: {
          budget?: number | null
          budget_negotiable?: boolean
          catalog_item_id?: string | null
          condition?: string | null
          created_at?: string
          description?: string | null
          edited_at?: string | null
          id?: string
          image_path?: string | null
          meetup_area?: string | null
          moderated_at?: string | null
          requester_id?: string
          status?: string
          title?: string
          trade_methods?: string[]
          updated_at?: string
        }
        Relationships: [
          {
            foreignKeyName: "wanted_posts_catalog_item_id_fkey"
            columns: ["catalog_item_id"]
            isOneToOne: false
            referencedRelation: "catalog_items"
            referencedColumns: ["id"]
          },
          {
            foreignKeyName: "wanted_posts_requester_id_fkey"
            columns: ["requester_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
    }
    Views: {
      badge_catalog: {
        Row: {
          active: boolean | null
          category: string | null
          code: string | null
          description: string | null
          description_i18n: Json | null
          family: string | null
          icon: string | null
          is_secret: boolean | null
          name: string | null
          name_i18n: Json | null
          rarity: string | null
          sort_weight: number | null
          tier: number | null
          tier_label: string | null
        }
        Insert: {
          active?: boolean | null
          category?: string | null
          code?: string | null
          description?: string | null
          description_i18n?: Json | null
          family?: string | null
          icon?: string | null
          is_secret?: boolean | null
          name?: string | null
          name_i18n?: Json | null
          rarity?: string | null
          sort_weight?: number | null
          tier?: number | null
          tier_label?: string | null
        }
        Update: {
          active?: boolean | null
          category?: string | null
          code?: string | null
          description?: string | null
          description_i18n?: Json | null
          family?: string | null
          icon?: string | null
          is_secret?: boolean | null
          name?: string | null
          name_i18n?: Json | null
          rarity?: string | null
          sort_weight?: number | null
          tier?: number | null
          tier_label?: string | null
        }
        Relationships: []
      }
      following_posts: {
        Row: {
          activity_at: string | null
          author_id: string | null
          caption: string | null
          categories: string[] | null
          comment_count: number | null
          created_at: string | null
          edited_at: string | null
          engagement: number | null
          for_sale: boolean | null
          hashtags: string[] | null
          hot_at: string | null
          id: string | null
          is_nsfw: boolean | null
          like_count: number | null
          post_type: string | null
          profile_only: boolean | null
          sale_negotiable: boolean | null
          sale_price: number | null
          scale: string | null
          shuffle: number | null
          sort_index: number | null
          status: string | null
          updated_at: string | null
        }
        Insert: {
          activity_at?: string | null
          author_id?: string | null
          caption?: string | null
          categories?: string[] | null
          comment_count?: number | null
          created_at?: string | null
          edited_at?: string | null
          engagement?: number | null
          for_sale?: boolean | null
          hashtags?: string[] | null
          hot_at?: string | null
          id?: string | null
          is_nsfw?: boolean | null
          like_count?: number | null
          post_type?: string | null
          profile_only?: boolean | null
          sale_negotiable?: boolean | null
          sale_price?: number | null
          scale?: string | null
          shuffle?: number | null
          sort_index?: number | null
          status?: string | null
          updated_at?: string | null
        }
        Update: {
          activity_at?: string | null
          author_id?: string | null
          caption?: string | null
          categories?: string[] | null
          comment_count?: number | null
          created_at?: string | null
          edited_at?: string | null
          engagement?: number | null
          for_sale?: boolean | null
          hashtags?: string[] | null
          hot_at?: string | null
          id?: string | null
          is_nsfw?: boolean | null
          like_count?: number | null
          post_type?: string | null
          profile_only?: boolean | null
          sale_negotiable?: boolean | null
          sale_price?: number | null
          scale?: string | null
          shuffle?: number | null
          sort_index?: number | null
          status?: string | null
          updated_at?: string | null
        }
        Relationships: [
          {
            foreignKeyName: "posts_author_id_fkey"
            columns: ["author_id"]
            isOneToOne: false
            referencedRelation: "profiles"
            referencedColumns: ["id"]
          },
        ]
      }
    }
    Functions: {
      accept_terms_with_consent: {
        Args: {
          p_adult_confirmed: boolean | null
          p_social_promotion: boolean | null
          p_version: string | null
        }
        Returns: undefined
      }
      add_group_members: {
        Args: { p_conversation_id: string | null; p_member_ids: string[] | null }
        Returns: number
      }
      browse_listings: {
        Args: {
          p_cat?: string | null
          p_cursor_created?: string | null
          p_cursor_id?: string | null
          p_limit?: number | null
          p_q?: string | null
          p_scale?: string | null
        }
        Returns: {
          catalog_name: string
          created_at: string
          custom_name: string
          id: string
          images: Json
          price: number
          resolved_scale: string
        }[]
      }
      can_open_group_order: { Args: { p_uid: string | null }; Returns: boolean }
      cancel_group_order: { Args: { p_order: string | null }; Returns: undefined }
      cancel_join_request: {
        Args: { p_conversation_id: string | null }
        Returns: undefined
      }
      check_catalog_name: { Args: { p_name: string | null }; Returns: Json }
      claim_push_token: {
        Args: { p_device_type: string | null; p_token: string | null }
        Returns: undefined
      }
      close_group_order: { Args: { p_order: string | null }; Returns: undefined }
      complete_onboarding_with_consent: {
        Args: {
          p_adult_confirmed: boolean | null
          p_birth_year: number | null
          p_city: string | null
          p_display_name: string | null
          p_main_categories: string[] | null
          p_social_promotion: boolean | null
          p_tos_version: string | null
          p_username: string | null
        }
        Returns: undefined
      }
      contest_cast_vote: {
        Args: { p_contest: string | null; p_entry: string | null }
        Returns: undefined
      }
      contest_change_vote: {
        Args: { p_new_entry: string | null; p_vote: string | null }
        Returns: undefined
      }
      contest_detail: { Args: { p_contest: string | null }; Returns: Json }
      contest_enter: {
        Args: { p_contest: string | null; p_post: string | null }
        Returns: undefined
      }
      contest_history: {
        Args: { p_before_at?: string | null; p_before_id?: string | null; p_limit?: number | null }
        Returns: Json
      }
      contest_list: { Args: Record<PropertyKey, never>; Returns: Json }
      contest_list_entries: {
        Args: {
          p_after_key?: string | null
          p_as_of?: string | null
          p_contest: string | null
          p_limit?: number | null
          p_seed?: string | null
        }
        Returns: Json
      }
      contest_my_participation: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      contest_my_votes: { Args: { p_contest: string | null }; Returns: Json }
      contest_open_notice: { Args: { p_notice: string | null }; Returns: Json }
      contest_post_constraints: { Args: { p_post: string | null }; Returns: Json }
      contest_public_results: { Args: { p_contest: string | null }; Returns: Json }
      contest_replace_entry: {
        Args: { p_contest: string | null; p_new_post: string | null }
        Returns: undefined
      }
      contest_withdraw_entry: { Args: { p_entry: string | null }; Returns: undefined }
      contest_withdraw_vote: { Args: { p_vote: string | null }; Returns: undefined }
      create_auction_with_images: {
        Args: {
          p_anti_snipe_minutes: number | null
          p_catalog_item_id: string | null
          p_description: string | null
          p_ends_at: string | null
          p_image_paths: string[] | null
          p_min_increment: number | null
          p_payment_methods: string[] | null
          p_payment_note: string | null
          p_scale: string | null
          p_start_price: number | null
          p_title: string | null
        }
        Returns: string
      }
      create_collection_post_with_media: {
        Args: {
          p_caption: string | null
          p_categories: string[] | null
          p_collection_item_id: string | null
          p_images: Json
          p_is_nsfw: boolean | null
          p_post_type: string | null
          p_profile_only: boolean | null
          p_scale: string | null
          p_tag_ids: string[] | null
          p_videos: Json
        }
        Returns: string
      }
      create_dm: { Args: { p_other: string | null }; Returns: string }
      create_group: {
        Args: {
          p_description: string | null
          p_id?: string | null
          p_join_policy: string | null
          p_member_ids: string[] | null
          p_name: string | null
          p_visibility: string | null
        }
        Returns: string
      }
      create_group_order_with_items: {
        Args: {
          p_close_at: string | null
          p_description: string | null
          p_description_image_paths: string[] | null
          p_expected_delivery: string | null
          p_group_id: string | null
          p_invitee_ids: string[] | null
          p_items: Json
          p_max_qty: number | null
          p_payment_methods: string[] | null
          p_payment_note: string | null
          p_scale: string | null
          p_title: string | null
          p_visibility: string | null
        }
        Returns: string
      }
      create_listings_batch: {
        Args: { p_listings: Json; p_take_all_price: number | null }
        Returns: string[]
      }
      create_my_collection_item: {
        Args: {
          p_box_condition: string | null
          p_catalog_item_id: string | null
          p_custom_brand: string | null
          p_custom_name: string | null
          p_id?: string | null
          p_note: string | null
          p_photos: Json
          p_purchase_channel: string | null
          p_purchase_price: number | null
          p_status: string | null
        }
        Returns: string
      }
      create_post_with_media: {
        Args: {
          p_caption: string | null
          p_categories: string[] | null
          p_images: Json
          p_is_nsfw: boolean | null
          p_post_type: string | null
          p_profile_only: boolean | null
          p_scale: string | null
          p_tag_ids: string[] | null
          p_videos: Json
        }
        Returns: string
      }
      delete_account: { Args: Record<PropertyKey, never>; Returns: undefined }
      delete_my_collection_item: { Args: { p_id: string | null }; Returns: undefined }
      disband_group: { Args: { p_conversation_id: string | null }; Returns: undefined }
      dismiss_announcement: { Args: { p_id: string | null }; Returns: undefined }
      edit_chat_message: {
        Args: { p_body: string | null; p_msg_id: number | null }
        Returns: undefined
      }
      edit_comment: {
        Args: { p_body: string | null; p_comment_id: string | null }
        Returns: undefined
      }
      get_active_announcement: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      get_announcement: { Args: { p_id: string | null }; Returns: Json }
      get_cabinet_layout: {
        Args: { p_known_revision: string | null; p_supported_schema_version: number | null }
        Returns: Json
      }
      get_category_usage_counts: {
        Args: Record<PropertyKey, never>
        Returns: {
          category: string
          cnt: number
        }[]
      }
      get_collection_stats: { Args: Record<PropertyKey, never>; Returns: Json }
      get_discover_hot_posts: {
        Args: {
          p_cat?: string | null
          p_limit?: number | null
          p_scale?: string | null
          p_search?: string | null
        }
        Returns: {
          caption: string
          crop: Json
          id: string
          img_h: number
          img_w: number
          is_nsfw: boolean
          multi: boolean
          thumb: string
        }[]
      }
      get_discover_new_posts: {
        Args: {
          p_cat?: string | null
          p_cursor_created?: string | null
          p_cursor_id?: string | null
          p_limit: number | null
          p_scale?: string | null
          p_search?: string | null
        }
        Returns: {
          caption: string
          created_at: string
          crop: Json
          id: string
          img_h: number
          img_w: number
          is_nsfw: boolean
          multi: boolean
          thumb: string
        }[]
      }
      get_discover_random_posts: {
        Args: {
          p_cat?: string | null
          p_limit: number | null
          p_offset?: number | null
          p_scale?: string | null
          p_search?: string | null
          p_seed: string | null
        }
        Returns: {
          caption: string
          crop: Json
          id: string
          img_h: number
          img_w: number
          is_nsfw: boolean
          multi: boolean
          thumb: string
        }[]
      }
      get_discover_sorted_posts_keyset: {
        Args: {
          p_cursor_id?: string | null
          p_cursor_val?: string | null
          p_limit: number | null
          p_sort: string | null
        }
        Returns: {
          id: string
          sort_val: string
        }[]
      }
      get_feed_posts_by_ids: { Args: { p_ids: string[] | null }; Returns: Json }
      get_follower_leaderboard: {
        Args: { p_limit: number | null; p_window: string | null }
        Returns: {
          avatar_url: string
          display_name: string
          followers: number
          id: string
          rank: number
          username: string
        }[]
      }
      get_group_order_stats: {
        Args: { p_order: string | null }
        Returns: {
          inquiries: number
          joiners: number
          view_days: number
          viewers: number
        }[]
      }
      get_leaderboard: {
        Args: { p_limit: number | null; p_metric: string | null; p_window: string | null }
        Returns: {
          avatar_url: string
          display_name: string
          id: string
          rank: number
          score: number
          username: string
        }[]
      }
      get_leaderboard_my_rank: {
        Args: { p_metric: string | null; p_window: string | null }
        Returns: {
          rank: number
          score: number
          total: number
        }[]
      }
      get_my_collection: {
        Args: {
          p_cursor_id?: string | null
          p_cursor_time?: string | null
          p_limit?: number | null
          p_query?: string | null
          p_status: string | null
        }
        Returns: Json
      }
      get_my_collection_item: { Args: { p_id: string | null }; Returns: Json }
      get_my_collection_posts: {
        Args: {
          p_cursor_id?: string | null
          p_cursor_time?: string | null
          p_id: string | null
          p_limit?: number | null
        }
        Returns: Json
      }
      get_my_inbox: {
        Args: {
          p_before_id?: string | null
          p_before_updated_at?: string | null
          p_limit?: number | null
        }
        Returns: {
          avatar_path: string
          conversation_type: string
          id: string
          last_at: string
          last_body: string
          title: string
          unread: boolean
          updated_at: string
        }[]
      }
      get_my_pending_group_invite_count: {
        Args: Record<PropertyKey, never>
        Returns: number
      }
      get_my_pending_group_invites: {
        Args: {
          p_before_id?: string | null
          p_before_updated_at?: string | null
          p_limit?: number | null
        }
        Returns: {
          accepted_member_count: number
          id: string
          name: string
          owner_display_name: string
          owner_username: string
          updated_at: string
        }[]
      }
      get_my_profile: {
        Args: Record<PropertyKey, never>
        Returns: {
          active_title_code: string | null
          active_title_code2: string | null
          avatar_url: string | null
          banned_at: string | null
          bio: string | null
          birth_year: number | null
          city: string | null
          created_at: string
          display_name: string | null
          founding_host: boolean
          id: string
          is_banned: boolean
          main_categories: string[]
          manual_frozen: boolean
          manual_frozen_at: string | null
          manual_frozen_reason: string | null
          post_layout: string | null
          rating_avg: number | null
          rating_count: number
          tos_agreed_at: string | null
          tos_version: string | null
          trade_frozen: boolean
          trade_frozen_reason: string | null
          updated_at: string
          username: string
        }[]
        SetofOptions: {
          from: "*"
          to: "profiles"
          isOneToOne: false
          isSetofReturn: true
        }
      }
      get_my_social_promotion_consent: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      get_public_listing: { Args: { p_id: string | null }; Returns: Json }
      get_public_listings: {
        Args: {
          p_cat?: string | null
          p_catalog_item_id?: string | null
          p_cursor?: Json
          p_limit?: number | null
          p_q?: string | null
          p_scale?: string | null
        }
        Returns: Json
      }
      get_public_web_catalog: {
        Args: {
          p_before?: Json
          p_cat?: string | null
          p_id?: string | null
          p_limit?: number | null
          p_scale?: string | null
          p_search?: string | null
        }
        Returns: Json
      }
      get_public_web_categories: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      get_public_web_comments: {
        Args: { p_cursor?: Json; p_limit?: number | null; p_post: string | null }
        Returns: Json
      }
      get_public_web_pinned_posts: { Args: { p_user: string | null }; Returns: Json }
      get_public_web_posts: {
        Args: {
          p_author?: string | null
          p_cat?: string | null
          p_cursor?: Json
          p_id?: string | null
          p_limit?: number | null
          p_post_type?: string | null
          p_sale_only?: boolean | null
          p_scale?: string | null
          p_search?: string | null
          p_seed?: string | null
          p_sort?: string | null
        }
        Returns: Json
      }
      get_public_web_profile: {
        Args: { p_user?: string | null; p_username?: string | null }
        Returns: Json
      }
      get_public_web_users: {
        Args: { p_before?: Json; p_limit?: number | null; p_search?: string | null }
        Returns: Json
      }
      get_received_likes: { Args: { p_user: string | null }; Returns: number }
      get_unread_conversation_count: {
        Args: Record<PropertyKey, never>
        Returns: number
      }
      has_unread_conversations: {
        Args: Record<PropertyKey, never>
        Returns: boolean
      }
      join_group_order: {
        Args: { p_items: Json; p_note: string | null; p_order: string | null }
        Returns: undefined
      }
      join_public_group: {
        Args: { p_conversation_id: string | null }
        Returns: undefined
      }
      leave_group: { Args: { p_conversation_id: string | null }; Returns: undefined }
      link_my_collection_catalog: {
        Args: { p_catalog_item_id: string | null; p_id: string | null }
        Returns: undefined
      }
      list_public_groups: {
        Args: { p_limit?: number | null; p_offset?: number | null; p_search?: string | null }
        Returns: {
          avatar_path: string
          description: string
          featured: boolean
          has_pending_request: boolean
          id: string
          is_member: boolean
          join_policy: string
          member_count: number
          name: string
        }[]
      }
      log_group_order_inquiry: { Args: { p_order: string | null }; Returns: undefined }
      log_group_order_view: { Args: { p_order: string | null }; Returns: undefined }
      mark_abandonment: {
        Args: { p_deal_id: string | null; p_reason: string | null }
        Returns: undefined
      }
      open_official_dm: { Args: Record<PropertyKey, never>; Returns: string }
      place_bid: {
        Args: { p_amount: number | null; p_auction: string | null }
        Returns: undefined
      }
      recall_chat_message: { Args: { p_msg_id: number | null }; Returns: undefined }
      record_announcement_click: {
        Args: { p_id: string | null; p_source: string | null }
        Returns: undefined
      }
      redeem_group_invite_code: { Args: { p_code: string | null }; Returns: string }
      regenerate_group_invite_code: {
        Args: { p_conversation_id: string | null }
        Returns: undefined
      }
      remove_group_member: {
        Args: { p_conversation_id: string | null; p_user_id: string | null }
        Returns: undefined
      }
      rename_group: {
        Args: { p_conversation_id: string | null; p_name: string | null }
        Returns: undefined
      }
      reopen_group_order: {
        Args: { p_close_at: string | null; p_order: string | null }
        Returns: undefined
      }
      reorder_badges: { Args: { p_codes: string[] | null }; Returns: undefined }
      reorder_posts: { Args: { p_ids: string[] | null }; Returns: undefined }
      request_join_group: {
        Args: { p_conversation_id: string | null }
        Returns: string
      }
      respond_group_invite: {
        Args: { p_accept: boolean | null; p_conversation_id: string | null }
        Returns: undefined
      }
      respond_join_request: {
        Args: {
          p_accept: boolean | null
          p_conversation_id: string | null
          p_user_id: string | null
        }
        Returns: undefined
      }
      revoke_group_invite_code: {
        Args: { p_conversation_id: string | null }
        Returns: undefined
      }
      run_due_work: { Args: Record<PropertyKey, never>; Returns: undefined }
      save_cabinet_layout: {
        Args: {
          p_expected_revision: string | null
          p_intent: string | null
          p_payload_json: string | null
          p_write_id: string | null
        }
        Returns: Json
      }
      search_catalog: {
        Args: {
          p_cat?: string | null
          p_limit: number | null
          p_newest_first?: boolean | null
          p_or_cat?: string | null
          p_patterns?: string[] | null
          p_scale?: string | null
        }
        Returns: {
          base_item_id: string | null
          brand: string | null
          category: string
          character_name: string | null
          created_at: string
          id: string
          msrp: number | null
          name: string
          note: string | null
          official_image_url: string | null
          product_code: string | null
          release_year: number | null
          scale: string | null
          search_text: string | null
          series: string | null
          status: string
          submitted_by: string | null
          updated_at: string
          variant_label: string | null
        }[]
        SetofOptions: {
          from: "*"
          to: "catalog_items"
          isOneToOne: false
          isSetofReturn: true
        }
      }
      search_members: {
        Args: { p_limit: number | null; p_pattern: string | null }
        Returns: {
          avatar_url: string
          display_name: string
          id: string
          username: string
        }[]
      }
      set_equipped_titles: { Args: { p_codes: string[] | null }; Returns: undefined }
      set_group_avatar: {
        Args: { p_conversation_id: string | null; p_path: string | null }
        Returns: undefined
      }
      set_group_description: {
        Args: { p_conversation_id: string | null; p_description: string | null }
        Returns: undefined
      }
      set_group_visibility: {
        Args: {
          p_conversation_id: string | null
          p_join_policy: string | null
          p_visibility: string | null
        }
        Returns: undefined
      }
      set_listing_trust_gate: {
        Args: { p_id: string | null; p_kind: string | null; p_restrict: boolean | null }
        Returns: undefined
      }
      set_post_sale: {
        Args: {
          p_for_sale: boolean | null
          p_negotiable: boolean | null
          p_post: string | null
          p_price: number | null
        }
        Returns: undefined
      }
      set_profile_links: {
        Args: { p_links: Json }
        Returns: {
          handle: string
          provider: string
          url: string
        }[]
      }
      set_social_promotion_consent: {
        Args: {
          p_adult_confirmed: boolean | null
          p_enabled: boolean | null
          p_version: string | null
        }
        Returns: undefined
      }
      settle_pushes: {
        Args: { p_gone_tokens: string[] | null; p_ids: number[] | null; p_missed: Json }
        Returns: undefined
      }
      submit_appeal: {
        Args: { p_kind: string | null; p_reason: string | null; p_ref_id: string | null }
        Returns: undefined
      }
      take_pushes: {
        Args: { p_limit?: number | null }
        Returns: {
          actor: string
          category: string
          chat_text: string
          id: number
          payload: Json
          tokens: string[]
          type: string
        }[]
      }
      unlink_my_collection_catalog: {
        Args: { p_id: string | null }
        Returns: undefined
      }
      update_group_order: {
        Args: {
          p_close_at: string | null
          p_description: string | null
          p_expected_delivery: string | null
          p_order: string | null
        }
        Returns: undefined
      }
      update_listing_with_images: {
        Args: {
          p_authenticity: string | null
          p_box_condition: string | null
          p_box_state: string | null
          p_description: string | null
          p_disclosures: string[] | null
          p_image_paths: string[] | null
          p_listing_id: string | null
          p_meetup_area: string | null
          p_negotiable: boolean | null
          p_opened: boolean | null
          p_opened_state: string | null
          p_price: number | null
          p_trade_methods: string[] | null
        }
        Returns: undefined
      }
      update_my_collection_item: {
        Args: { p_id: string | null; p_patch: Json }
        Returns: undefined
      }
      update_post_with_media: {
        Args: {
          p_caption: string | null
          p_categories: string[] | null
          p_images: Json
          p_is_nsfw: boolean | null
          p_post_id: string | null
          p_profile_only: boolean | null
          p_scale: string | null
          p_tag_ids: string[] | null
          p_videos: Json
        }
        Returns: undefined
      }
      update_post_with_media_v2: {
        Args: {
          p_caption: string | null
          p_categories: string[] | null
          p_contest_ack: string[] | null
          p_images: Json
          p_is_nsfw: boolean | null
          p_post_id: string | null
          p_profile_only: boolean | null
          p_scale: string | null
          p_tag_ids: string[] | null
          p_videos: Json
        }
        Returns: undefined
      }
    }
    Enums: {
      [_ in never]: never
    }
    CompositeTypes: {
      [_ in never]: never
    }
  }
}

type DatabaseWithoutInternals = Omit<Database, "__InternalSupabase">

type DefaultSchema = DatabaseWithoutInternals[Extract<keyof Database, "public">]

export type Tables<
  DefaultSchemaTableNameOrOptions extends
    | keyof (DefaultSchema["Tables"] & DefaultSchema["Views"])
    | { schema: keyof DatabaseWithoutInternals },
  TableName extends (DefaultSchemaTableNameOrOptions extends {
    schema: keyof DatabaseWithoutInternals
  }
    ? keyof (DatabaseWithoutInternals[DefaultSchemaTableNameOrOptions["schema"]]["Tables"] &
        DatabaseWithoutInternals[DefaultSchemaTableNameOrOptions["schema"]]["Views"])
    : never) = never,
> = DefaultSchemaTableNameOrOptions extends {
  schema: keyof DatabaseWithoutInternals
}
  ? (DatabaseWithoutInternals[DefaultSchemaTableNameOrOptions["schema"]]["Tables"] &
      DatabaseWithoutInternals[DefaultSchemaTableNameOrOptions["schema"]]["Views"])[TableName] extends {
      Row: infer R
    }
    ? R
    : never
  : DefaultSchemaTableNameOrOptions extends keyof (DefaultSchema["Tables"] &
        DefaultSchema["Views"])
    ? (DefaultSchema["Tables"] &
        DefaultSchema["Views"])[DefaultSchemaTableNameOrOptions] extends {
        Row: infer R
      }
      ? R
      : never
    : never

export type TablesInsert<
  DefaultSchemaTableNameOrOptions extends
    | keyof DefaultSchema["Tables"]
    | { schema: keyof DatabaseWithoutInternals },
  TableName extends (DefaultSchemaTableNameOrOptions extends {
    schema: keyof DatabaseWithoutInternals
  }
    ? keyof DatabaseWithoutInternals[DefaultSchemaTableNameOrOptions["schema"]]["Tables"]
    : never) = never,
> = DefaultSchemaTableNameOrOptions extends {
  schema: keyof DatabaseWithoutInternals
}
  ? DatabaseWithoutInternals[DefaultSchemaTableNameOrOptions["schema"]]["Tables"][TableName] extends {
      Insert: infer I
    }
    ? I
    : never
  : DefaultSchemaTableNameOrOptions extends keyof DefaultSchema["Tables"]
    ? DefaultSchema["Tables"][DefaultSchemaTableNameOrOptions] extends {
        Insert: infer I
      }
      ? I
      : never
    : never

export type TablesUpdate<
  DefaultSchemaTableNameOrOptions extends
    | keyof DefaultSchema["Tables"]
    | { schema: keyof DatabaseWithoutInternals },
  TableName extends (DefaultSchemaTableNameOrOptions extends {
    schema: keyof DatabaseWithoutInternals
  }
    ? keyof DatabaseWithoutInternals[DefaultSchemaTableNameOrOptions["schema"]]["Tables"]
    : never) = never,
> = DefaultSchemaTableNameOrOptions extends {
  schema: keyof DatabaseWithoutInternals
}
  ? DatabaseWithoutInternals[DefaultSchemaTableNameOrOptions["schema"]]["Tables"][TableName] extends {
      Update: infer U
    }
    ? U
    : never
  : DefaultSchemaTableNameOrOptions extends keyof DefaultSchema["Tables"]
    ? DefaultSchema["Tables"][DefaultSchemaTableNameOrOptions] extends {
        Update: infer U
      }
      ? U
      : never
    : never

export type Enums<
  DefaultSchemaEnumNameOrOptions extends
    | keyof DefaultSchema["Enums"]
    | { schema: keyof DatabaseWithoutInternals },
  EnumName extends (DefaultSchemaEnumNameOrOptions extends {
    schema: keyof DatabaseWithoutInternals
  }
    ? keyof DatabaseWithoutInternals[DefaultSchemaEnumNameOrOptions["schema"]]["Enums"]
    : never) = never,
> = DefaultSchemaEnumNameOrOptions extends {
  schema: keyof DatabaseWithoutInternals
}
  ? DatabaseWithoutInternals[DefaultSchemaEnumNameOrOptions["schema"]]["Enums"][EnumName]
  : DefaultSchemaEnumNameOrOptions extends keyof DefaultSchema["Enums"]
    ? DefaultSchema["Enums"][DefaultSchemaEnumNameOrOptions]
    : never

export type CompositeTypes<
  PublicCompositeTypeNameOrOptions extends
    | keyof DefaultSchema["CompositeTypes"]
    | { schema: keyof DatabaseWithoutInternals },
  CompositeTypeName extends (PublicCompositeTypeNameOrOptions extends {
    schema: keyof DatabaseWithoutInternals
  }
    ? keyof DatabaseWithoutInternals[PublicCompositeTypeNameOrOptions["schema"]]["CompositeTypes"]
    : never) = never,
> = PublicCompositeTypeNameOrOptions extends {
  schema: keyof DatabaseWithoutInternals
}
  ? DatabaseWithoutInternals[PublicCompositeTypeNameOrOptions["schema"]]["CompositeTypes"][CompositeTypeName]
  : PublicCompositeTypeNameOrOptions extends keyof DefaultSchema["CompositeTypes"]
    ? DefaultSchema["CompositeTypes"][PublicCompositeTypeNameOrOptions]
    : never

export const Constants = {
  public: {
    Enums: {},
  },
} as const

